/** Orvo then runs through XWayland: the X server knows only its own windows, and no keys or clicks outside of them. */
export const isOnWayland = (): boolean => Boolean(process.env.WAYLAND_DISPLAY);
