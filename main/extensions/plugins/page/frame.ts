/**
 * The page of a plugin's window: nothing but a frame, which the plugin's own page can't leave. Its name is the key to
 * the core. It outlives reloads, and other frames don't have it.
 */
{
  const { address, key } = (globalThis as unknown as { __orvoPlugin: { address: string; key: string } })
    .__orvoPlugin;
  const frame = document.createElement('iframe');
  frame.name = key;
  // Without the last, `confirm` would always say no.
  frame.sandbox.add('allow-scripts', 'allow-same-origin', 'allow-forms', 'allow-modals');
  frame.src = address;
  document.body.append(frame);
}
