import { remoteKeyOf } from './keyboard';
import { type Direction, nextPlace } from './nextPlace';

export type PageNeighbours = Partial<Record<Direction, unknown>>;

const neighboursOf = new WeakMap<Element, PageNeighbours>();

/** Where the focus goes from an element, in the place of what lies there. */
export function nameNeighbours(element: unknown, neighbours: PageNeighbours): void {
  if (element instanceof Element) neighboursOf.set(element, neighbours);
}

/**
 * What a television's own focus engine does: the direction keys move the focus; when what had it is gone, the first
 * control on the screen gets it; and the focused button is pressed once, when the key is let go.
 */
export class PageFocus {
  private pressed: Element | null = null;

  constructor() {
    // The drawing library keeps some keys from going further.
    window.addEventListener('keydown', (event) => this.press(event), { capture: true });
    window.addEventListener('keyup', (event) => this.release(event), { capture: true });
    new MutationObserver(() => keepFocus()).observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ['disabled', 'tabindex'],
    });
  }

  private press(event: KeyboardEvent): void {
    const name = remoteKeyOf(event)?.keyName;
    if (name === undefined) return;
    const focused = keepFocus();
    if (name === 'select') {
      // Its own press would come at once, and again and again while the key is held.
      if (focused && !(focused instanceof HTMLButtonElement)) return;
      if (!event.repeat) this.pressed = focused;
    } else if (focused && isDirection(name)) {
      move(focused, name);
    }
    event.preventDefault();
  }

  private release(event: KeyboardEvent): void {
    if (remoteKeyOf(event)?.keyName !== 'select') return;
    const { pressed } = this;
    this.pressed = null;
    if (pressed instanceof HTMLElement && pressed === document.activeElement) pressed.click();
  }
}

function isDirection(name: string): name is Direction {
  return name === 'up' || name === 'down' || name === 'left' || name === 'right';
}

function keepFocus(): Element | null {
  const { activeElement } = document;
  const controls = reachableControls();
  if (controls.some((each) => each === activeElement)) return activeElement;
  controls[0]?.focus();
  return controls[0] ?? null;
}

function move(from: Element, direction: Direction): void {
  const list = listAround(from);
  const places = reachableControls().map((element) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return { element, left, right, top, bottom, list: list?.contains(element) ? list : null };
  });
  const placeOf = (element: unknown) => places.find((place) => place.element === element);
  const origin = placeOf(from);
  const named = placeOf(neighboursOf.get(from)?.[direction]);
  if (origin) nextPlace(origin, direction, places, named)?.element.focus();
}

function reachableControls(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('button, input, textarea, [tabindex]')].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled'),
  );
}

/** What scrolls, and has something to scroll. */
function listAround(element: Element): Element | null {
  for (let around = element.parentElement; around; around = around.parentElement) {
    const canScroll = around.scrollHeight > around.clientHeight;
    if (canScroll && /auto|scroll/.test(getComputedStyle(around).overflowY)) return around;
  }
  return null;
}
