import type { StyleProp, TextStyle } from 'react-native';

import { AnimatedNode } from './Animated';

/** The styles of a view as one object, with what animations have made of them. */
export type FlatStyle = { [Name in Exclude<keyof TextStyle, 'transform'>]?: Plain<Name, TextStyle[Name]> } & {
  transform?: readonly Readonly<Record<string, unknown>>[];
};

type Plain<Name, Value> = Name extends 'gap' | 'rowGap' | 'columnGap'
  ? number
  : Exclude<Value, object | null | (Name extends `margin${string}` ? never : 'auto')>;

/** The native module moves what needs no new layout, and refuses the rest. */
const ANIMATED_STYLES = ['opacity', 'transform', 'backgroundColor', 'color', 'borderRadius'];

export function flatten(style: StyleProp<unknown>): FlatStyle {
  if (Array.isArray(style)) return Object.assign({}, ...style.map(flatten)) as FlatStyle;
  return Object.fromEntries(
    Object.entries(style || {}).map(([name, value]) => {
      if (name === 'transform' && Array.isArray(value)) return [name, value.map(readTransform)];
      if (!(value instanceof AnimatedNode)) return [name, value];
      if (ANIMATED_STYLES.includes(name)) return [name, value.read()];
      throw new Error(`Style property '${name}' is not supported by native animated module`);
    }),
  );
}

/** Its numbers only: of a text, such as a share of the view's size, the native module makes no number at all. */
const readTransform = (transform: object) =>
  Object.fromEntries(
    Object.entries(transform).map(([name, value]) => {
      if (!(value instanceof AnimatedNode)) return [name, value];
      const now = value.read();
      return [name, typeof now === 'number' ? now : NaN];
    }),
  );
