import { remoteKeyOf } from './keyboard';
import { type Direction, nearestPlace, nextPlace } from './nextPlace';

export type PageNeighbours = Partial<Record<Direction, unknown>>;

const neighboursOf = new WeakMap<Element, PageNeighbours>();

/** Where the focus goes from an element, in the place of what lies there. */
export function nameNeighbours(element: unknown, neighbours: PageNeighbours): void {
  if (element instanceof Element) neighboursOf.set(element, neighbours);
}

/**
 * What a television's own focus engine does: the direction keys move the focus, within the topmost window; it never
 * rests on something that is gone; and the focused button is pressed once, when the key is let go.
 */
export class PageFocus {
  private lastPlace: DOMRectReadOnly = new DOMRect();
  private pressed: Element | null = null;

  constructor() {
    // The drawing library keeps some keys from going further.
    window.addEventListener('keydown', (event) => this.press(event), { capture: true });
    window.addEventListener('keyup', (event) => this.release(event), { capture: true });
    window.addEventListener('focusin', () => {
      if (document.activeElement) this.lastPlace = document.activeElement.getBoundingClientRect();
    });
    new MutationObserver(() => this.keep()).observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ['disabled', 'tabindex', 'aria-modal'],
    });
  }

  private press(event: KeyboardEvent): void {
    const name = remoteKeyOf(event)?.keyName;
    if (name === undefined) return;
    const focused = this.keep();
    if (name === 'select') {
      // Its own press would come at once, and again and again while the key is held.
      if (focused && !(focused instanceof HTMLButtonElement)) return;
      if (!event.repeat) this.pressed = focused;
    } else if (focused && isDirection(name)) {
      this.move(focused, name);
    }
    event.preventDefault();
  }

  private release(event: KeyboardEvent): void {
    if (remoteKeyOf(event)?.keyName !== 'select') return;
    const { pressed } = this;
    this.pressed = null;
    if (pressed instanceof HTMLElement && pressed === document.activeElement) pressed.click();
  }

  private move(from: Element, direction: Direction): void {
    const named = neighboursOf.get(from)?.[direction];
    const next = nextPlace(from.getBoundingClientRect(), direction, reachablePlaces())?.element;
    (named instanceof HTMLElement && isReachable(named) ? named : next)?.focus();
  }

  /** Gives what has the focus, and finds something for it when that is gone. */
  private keep(): Element | null {
    const { activeElement } = document;
    if (activeElement && isReachable(activeElement)) return activeElement;
    const next = nearestPlace(this.lastPlace, reachablePlaces())?.element ?? null;
    next?.focus();
    return next;
  }
}

function isDirection(name: string): name is Direction {
  return name === 'up' || name === 'down' || name === 'left' || name === 'right';
}

function reachablePlaces() {
  return [...topWindow().querySelectorAll<HTMLElement>('button, input, textarea, [tabindex]')]
    .filter(isReachable)
    .map((element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return { element, left, right, top, bottom };
    })
    .filter(({ left, right, top, bottom }) => right > left && bottom > top);
}

function isReachable(element: Element): boolean {
  return (
    element instanceof HTMLElement &&
    element.tabIndex >= 0 &&
    !element.matches(':disabled') &&
    topWindow().contains(element)
  );
}

function topWindow(): Document | Element {
  return [...document.querySelectorAll('[aria-modal="true"]')].at(-1) ?? document;
}
