// Runs in every document of every window, in a world of its own: the page's scripts neither see it nor can change
// it. It makes the difference between a program's window and a browser's.

{
  // Every document asks back before it is left; Orvo answers in the user's place.
  addEventListener('beforeunload', (event) => event.preventDefault());
}
