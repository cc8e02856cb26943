/** Phones have no Escape key: closing by a key goes through the window's own close request. */
export function useEscapeKey(_handler?: () => void): void {}
