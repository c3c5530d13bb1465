interface Key {
  keyName: string;
  keyCode: number;
}

const BACK = { keyName: 'back', keyCode: 4 };
const MENU = { keyName: 'menu', keyCode: 82 };
const PLAY_PAUSE = { keyName: 'playPause', keyCode: 85 };
const REWIND = { keyName: 'rewind', keyCode: 89 };
const FAST_FORWARD = { keyName: 'fastForward', keyCode: 90 };

/** The keyboard's keys as those of a remote control, with Android's codes. */
const KEYS: Readonly<Partial<Record<string, Key>>> = {
  ArrowUp: { keyName: 'up', keyCode: 19 },
  ArrowDown: { keyName: 'down', keyCode: 20 },
  ArrowLeft: { keyName: 'left', keyCode: 21 },
  ArrowRight: { keyName: 'right', keyCode: 22 },
  Enter: { keyName: 'select', keyCode: 23 },
  Escape: BACK,
  Backspace: BACK,
  F2: MENU,
  ContextMenu: MENU,
  F3: { keyName: 'settings', keyCode: 176 },
  F4: { keyName: 'tv_input', keyCode: 178 },
  F6: { keyName: 'guide', keyCode: 172 },
  F7: REWIND,
  MediaRewind: REWIND,
  F8: PLAY_PAUSE,
  MediaPlayPause: PLAY_PAUSE,
  F9: FAST_FORWARD,
  MediaFastForward: FAST_FORWARD,
};

/** Those that the television's own system answers, unless they are blocked. */
export const SYSTEM_KEYS: readonly string[] = ['settings', 'tv_input', 'guide'];

export const KNOWN_KEYS: readonly string[] = [
  ...new Set(Object.values(KEYS).flatMap((key) => (key ? [key.keyName] : []))),
];

/** Whoever types into a field needs these; a television's on-screen keyboard sends no keys either. */
const TYPING_KEYS = ['ArrowLeft', 'ArrowRight', 'Backspace'];

/** Undefined for a key that no remote control has, and for the browser's own shortcuts. */
export function remoteKeyOf(event: KeyboardEvent): Key | undefined {
  if (event.altKey || event.ctrlKey || event.metaKey) return undefined;
  const isTyping = event.target instanceof Element && event.target.matches('input, textarea');
  return isTyping && TYPING_KEYS.includes(event.key) ? undefined : KEYS[event.key];
}
