/** How much text a quiz was made from, roughly: the exact number says nothing. */
export function inputSizeBucket(characters: number): string {
  if (characters > 200_000) return 'gt200k';
  if (characters >= 100_000) return '100k_200k';
  if (characters >= 50_000) return '50k_100k';
  if (characters >= 20_000) return '20k_50k';
  return characters >= 5000 ? '5k_20k' : 'lt5k';
}
