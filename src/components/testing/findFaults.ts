import { type Box, type Rectangle, transformOf } from './layOut';
import { screen } from './reactNative';

/** Many televisions cut off so much of the picture, at each side. */
const CROPPED = 0.05;
/** In layout units: what nobody sees. */
const TOLERANCE = 2;

interface Expectations {
  /** Texts that others write may be as long as they like: they may end in dots, or in the middle of a word. */
  isGiven: (text: string) => boolean;
  /** Content fills the whole picture. */
  fillsScreen?: boolean;
}

/** What a person before the television would find wrong with a view, in words. */
export function findFaults(root: Box, { isGiven, fillsScreen = false }: Expectations): string[] {
  const faults = new Set<string>();
  /** Texts and buttons that can be seen so far, in the order in which they are drawn. */
  let seen: { box: Box; area: Rectangle }[] = [];

  function look(box: Box, frame: Rectangle, parents: readonly Box[]): void {
    const { style, text, wrapped, missingHeight = 0, view } = box;
    if (style.opacity === 0) return;
    const tell = (fault: string) => faults.add(`${nameOf(box)} ${fault}`);
    const isButton = box.element.role === 'button';
    const isReadable = Boolean(text?.trim()) || isButton;
    const hasColor = Boolean(style.backgroundColor) && style.backgroundColor !== 'transparent';

    if (isReadable || hasColor || view.kind === 'picture' || style.borderWidth) {
      if (!(box.width >= 0.5 && box.height >= 0.5) || Number.isNaN(box.x + box.y)) {
        tell("can't be seen");
        return;
      }
    }
    const parent = parents.at(-1);
    if (parent && !mayLeave(box, parent) && leaves(box, parent)) tell(`sticks out of ${nameOf(parent)}`);

    if (text && wrapped && !isGiven(text)) {
      const { lines, tornWord } = wrapped;
      if (tornWord) tell(`tears "${tornWord.trim()}" apart`);
      if (lines.length > (view.numberOfLines ?? Infinity)) tell('ends in dots');
      else if (missingHeight > TOLERANCE) tell('is higher than its place');
    }

    if (view.selectable) tell('stops the remote control, and shows no focus');

    const area = overlap(box, frame);
    if (!area) return;
    // What has been scrolled halfway out comes back with the focus.
    const isWhole = area.width >= box.width - TOLERANCE && area.height >= box.height - TOLERANCE;
    if (isReadable && isWhole && !fillsScreen && isCropped(area)) tell('lies in the cropped edge');
    if (hasColor) seen = seen.filter((other) => parents.includes(other.box) || !covers(area, other.area));
    if (isReadable) {
      for (const other of seen) {
        if (!parents.includes(other.box) && overlap(other.area, area)) tell(`lies over ${nameOf(other.box)}`);
      }
      seen.push({ box, area });
    }
    const isFrame = style.overflow === 'hidden' || view.kind === 'scroll';
    const inOrder = [...box.children].sort((a, b) => (a.style.zIndex ?? 0) - (b.style.zIndex ?? 0));
    for (const child of inOrder) look(child, isFrame ? area : frame, [...parents, box]);
  }

  look(root, root, []);
  if (seen.length === 0) faults.add('There is nothing to read');
  return [...faults];
}

const nameOf = ({ element, view }: Box): string =>
  `"${(element.ariaLabel ?? element.textContent).slice(0, 60) || view.kind}"`;

/** Moves through a frame that shows a part of it, or is larger for as long as it has the focus. */
const mayLeave = (box: Box, parent: Box): boolean =>
  parent.view.kind === 'scroll' ||
  (parent.style.overflow === 'hidden' && 'translateX' in transformOf(box.style)) ||
  'scale' in transformOf(box.style);

const leaves = (box: Rectangle, parent: Rectangle): boolean => !covers(parent, box);

const isCropped = (area: Rectangle): boolean =>
  !covers(
    {
      x: screen.width * CROPPED,
      y: screen.height * CROPPED,
      width: screen.width * (1 - 2 * CROPPED),
      height: screen.height * (1 - 2 * CROPPED),
    },
    area,
  );

const covers = (a: Rectangle, b: Rectangle): boolean =>
  b.x >= a.x - TOLERANCE &&
  b.y >= a.y - TOLERANCE &&
  b.x + b.width <= a.x + a.width + TOLERANCE &&
  b.y + b.height <= a.y + a.height + TOLERANCE;

function overlap(a: Rectangle, b: Rectangle): Rectangle | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > TOLERANCE && height > TOLERANCE ? { x, y, width, height } : null;
}
