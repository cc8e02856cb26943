/** A browser can't tell a drag from its own scrolling to a field, which would lose the focus at once. */
export const DISMISS_ON_DRAG = 'none' as const;

/** A browser's keyboard is always there, so the focus tells. */
export const isTyping = () => document.activeElement?.matches('input, textarea') === true;
