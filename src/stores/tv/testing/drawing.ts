/**
 * A page without a browser, in which a test draws the whole player. It lives on the test's fake clock, as everything
 * else does.
 */
import { Window } from 'happy-dom';

const page = new Window({ width: 1920, height: 1080 });

/** Nobody watches: transitions end, and what pulses for days costs next to nothing. */
const FRAME_MS = 10_000;

/** What Node.js has itself stays: the television's server talks with it. */
const missing = Object.getOwnPropertyNames(page).filter(
  (name) => /^[A-Z]/.test(name) && !(name in globalThis),
);

const globals: Record<string, unknown> = {
  ...Object.fromEntries(missing.map((name) => [name, Reflect.get(page, name)])),
  window: page,
  document: page.document,
  navigator: page.navigator,
  getComputedStyle: page.getComputedStyle.bind(page),
  requestAnimationFrame: (draw: (now: number) => void) => setTimeout(() => draw(Date.now()), FRAME_MS),
  cancelAnimationFrame: (frame: NodeJS.Timeout) => clearTimeout(frame),
};
for (const [name, value] of Object.entries(globals)) {
  Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });
}

/**
 * React keeps the function that it finds when it is first loaded. Its work must not wait on the clock of one test, which
 * ends with that: React would wait for it in all the others. Without its own checks it draws twice as fast.
 */
async function loadReact() {
  const { setImmediate } = globalThis;
  const { NODE_ENV } = process.env;
  Object.assign(globalThis, { setImmediate: (run: () => void) => queueMicrotask(run) });
  process.env['NODE_ENV'] = 'production';
  try {
    await import('react/jsx-runtime');
    return { ...(await import('react')), ...(await import('react-dom/client')) };
  } finally {
    Object.assign(globalThis, { setImmediate });
    process.env['NODE_ENV'] = NODE_ENV;
  }
}

const { createElement, createRoot } = await loadReact();

interface Drawing {
  text: () => string;
  /** The sources of all images, the frontmost last. */
  images: () => string[];
  /** The names by which screen readers know what can be pressed. */
  controls: () => string[];
  press: (label: string) => void;
  stop: () => void;
}

export function draw(component: React.ComponentType): Drawing {
  const place = document.createElement('div');
  const root = createRoot(place);
  root.render(createElement(component));
  return {
    text: () => place.textContent ?? '',
    images: () => Array.from(place.querySelectorAll('img'), ({ src }) => src),
    controls: () =>
      Array.from(
        place.querySelectorAll('[role=button],button'),
        (each) => each.getAttribute('aria-label') ?? '',
      ),
    press(label) {
      const control = place.querySelector<HTMLElement>(`[aria-label="${label}"]`);
      if (!control) throw new Error(`Nothing is called "${label}" in: ${place.textContent}`);
      control.click();
    },
    stop: () => root.unmount(),
  };
}
