/*
 * Walks through a view as the direction keys would, and reports controls that can't be reached,
 * lie too far away, trap the focus or don't show it. `lookAround` lays the view out, finds its
 * controls and notes where each direction leads from the focused one. The main loop then moves the
 * focus towards the nearest control not yet examined, until none is left within reach. Only after
 * that are presses counted, over all the ways found. The walk really moves the focus, so the view
 * may change under it.
 */
import { act } from '@testing-library/react';

import { type Direction, nextPlace, type Place } from '../../platform/browser/nextPlace';
import { type Box, layOut } from './layOut';
import { giveFocus, nativeViewOf, remote } from './reactNative';

const DIRECTIONS: readonly Direction[] = ['up', 'down', 'left', 'right'];
/** Nobody presses more often to get to a button. A list may be longer. */
const PATIENCE = 6;

/**
 * `top` and `bottom` are where the control appears after scrolling, while `box` keeps the place
 * from the layout.
 */
interface Stop extends Place {
  name: string;
  element: Element;
  box: Box;
  list: Box | undefined;
}

/** Where one press leads, from each control. */
type Ways = Map<string, readonly string[]>;

/** What somebody who has nothing but the direction keys would find wrong with a view, in words. */
export function findFocusFaults(root: Element): string[] {
  const faults = new Set<string>();
  // Grows over the whole walk, so a control that appears only later is judged too.
  const names = new Set<string>();
  const inLists = new Set<string>();
  /** How each control looks without the focus. */
  const looks = new Map<string, string>();
  // Kept between layouts, because `findStops` begins anew each time and must take off what has
  // been scrolled so far.
  const scrolled = new Map<Element, number>();
  const ways: Ways = new Map();
  /** With those that led there earlier: what a press reaches depends on how far a list has scrolled. */
  const allWays: Ways = new Map();

  /** In the order in which they are drawn. */
  function findStops(): Stop[] {
    const stops: Stop[] = [];
    function add(box: Box, up: number, list?: Box): void {
      const { element, view, x, y, width, height } = box;
      const label = (element.getAttribute('aria-label') ?? element.textContent.slice(0, 60)) || view.kind;
      let name = label;
      // Names are the keys of all the maps here, so they must differ: a second "OK" becomes "OK
      // (2)". The number follows the drawing order.
      for (let count = 2; stops.some((stop) => stop.name === name); count++) name = `${label} (${count})`;
      names.add(name);
      // The first look without the focus is kept, as the measure for the look with it.
      if (element !== remote.focused && !looks.has(name)) looks.set(name, lookOf(box));
      stops.push({
        name,
        element,
        box,
        left: x,
        right: x + width,
        top: y - up,
        bottom: y - up + height,
        list,
      });
    }
    function look(box: Box, up: number, list?: Box): void {
      const { element, view, children, width, height } = box;
      const isList = view.kind === 'scroll';
      const { length: before } = stops;
      if (view.control && !isList && width > 0 && height > 0) add(box, up, list);
      // A list whose content fits doesn't scroll, so its controls belong to the next list around
      // it, if there is one.
      const canScroll = isList && (children[0]?.height ?? 0) > height;
      for (const child of children) look(child, up + (scrolled.get(element) ?? 0), canScroll ? box : list);
      if (!isList) return;
      for (const { name } of stops.slice(before)) inLists.add(name);
      // A list takes the focus itself only if there is no control inside it.
      if (view.control && stops.length === before) add(box, up, list);
    }
    look(layOut(root), 0);
    return stops;
  }

  /** The list around it scrolls as far as it must. */
  function scrollTo({ top, bottom, list }: Stop): boolean {
    if (!list) return false;
    // Negative scrolls up, positive down, 0 means it is in view. In a list at 100 with height 400,
    // a control from 480 to 560 ends 60 too low, so the list moves by 60.
    const hidden = Math.min(0, top - list.y) + Math.max(0, bottom - list.y - list.height);
    scrolled.set(list.element, (scrolled.get(list.element) ?? 0) + hidden);
    return hidden !== 0;
  }

  // Starts over after moving the focus or scrolling, since either makes the places just measured
  // out of date. Null means that there is no control at all.
  function lookAround(): { from: Stop; next: Stop[] } | null {
    const stops = findStops();
    const from = stops.find(({ element }) => element === remote.focused) ?? stops[0];
    if (!from) return null;
    if (from.element !== remote.focused) {
      act(() => giveFocus(from.element));
      return lookAround();
    }
    if (scrollTo(from)) return lookAround();
    // A control that has had the focus since the beginning has no look to compare with yet; it is
    // judged if the walk comes back to it.
    if (lookOf(from.box) === looks.get(from.name)) faults.add(`"${from.name}" shows no focus`);
    const neighbours = nativeViewOf(from.element)?.control?.next;
    const next = DIRECTIONS.flatMap((direction) => {
      const named = stops.find(({ element }) => element === neighbours?.[direction]);
      return nextPlace(from, direction, stops, named) ?? [];
    });
    const reached = next.map(({ name }) => name);
    // The walk needs the ways as they are now, so the latest replace the earlier ones; the count
    // afterwards takes them all.
    ways.set(from.name, reached);
    allWays.set(from.name, [...(allWays.get(from.name) ?? []), ...reached]);
    return { from, next };
  }

  const start = lookAround();
  for (let here = start; here; here = lookAround()) {
    const towards = stepToUnknown(here.from.name, ways);
    const step = here.next.find(({ name }) => name === towards);
    if (!step) break;
    act(() => giveFocus(step.element));
  }

  // The start counts as 0 presses. Without any control `names` is empty too, and the loop below
  // does nothing.
  const presses = countPresses(start?.from.name ?? '', allWays);
  for (const name of names) {
    const count = presses.get(name);
    // Each control gets one of these faults at most. A trap is one from which fewer controls can
    // be reached than from the start: 2 instead of 5, for example.
    if (count === undefined) faults.add(`"${name}" can't be reached`);
    else if (count > PATIENCE && !inLists.has(name)) faults.add(`"${name}" is ${count} presses away`);
    else if (countPresses(name, allWays).size < presses.size) faults.add(`"${name}" is a trap`);
  }
  return [...faults];
}

/**
 * Takes in the children's styles, so a control may show its focus on something inside it.
 */
const lookOf = ({ style, children }: Box): string => JSON.stringify([style, children.map(lookOf)]);

/** The first of the steps to the nearest control from which nobody has looked around. */
function stepToUnknown(from: string, ways: Ways): string | undefined {
  // A Map also visits entries added during the loop, which makes this a search by distance. Each
  // name carries the first step that led to it: with A to B to C, and only C unknown, A gets B.
  const firstSteps = new Map([[from, from]]);
  for (const [name, firstStep] of firstSteps) {
    if (!ways.has(name)) return firstStep;
    for (const next of ways.get(name) ?? []) {
      if (!firstSteps.has(next)) firstSteps.set(next, name === from ? next : firstStep);
    }
  }
  return undefined;
}

/**
 * Searches in the same way, so the first count a name gets is its smallest, and later ways to it
 * are passed over.
 */
function countPresses(from: string, ways: Ways): Map<string, number> {
  const presses = new Map([[from, 0]]);
  for (const [name, count] of presses) {
    for (const next of ways.get(name) ?? []) if (!presses.has(next)) presses.set(next, count + 1);
  }
  return presses;
}
