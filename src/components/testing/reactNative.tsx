/** Stands in for React Native, so that a test can lay its views out as a television does. */
import { type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import type * as Real from 'react-native';

import type { Direction } from '../../platform/browser/nextPlace';

import * as Animations from './Animated';

/** What a television has of each element. */
export interface NativeView {
  kind: 'view' | 'text' | 'picture' | 'scroll';
  style?: Real.StyleProp<unknown>;
  numberOfLines?: number | undefined;
  selectable?: boolean | undefined;
  onLayout?: ((event: Real.LayoutChangeEvent) => void) | undefined;
  /** Of what the remote control reaches. */
  control?: Control | undefined;
}

interface Control {
  /** Where its neighbours are named. */
  next?: Readonly<Record<Direction, unknown>>;
  onFocus?: (() => void) | undefined;
  onBlur?: (() => void) | undefined;
}

/**
 * Held weakly, so an element that a test has dropped takes its entry with it.
 */
const views = new WeakMap<Element, NativeView>();
export const nativeViewOf = (element: Element) => views.get(element);

/** What has the focus. */
export const remote: { focused: Element | null } = { focused: null };

/**
 * Moves the focus without asking whether the element has a control. Giving it to the element that
 * has it already calls nothing.
 */
export function giveFocus(element: Element): void {
  const { focused } = remote;
  if (element === focused) return;
  // Set before the handlers run, so that they find the new element in remote. The old one hears of
  // its loss before the new one hears of its gain.
  remote.focused = element;
  if (focused) views.get(focused)?.control?.onBlur?.();
  views.get(element)?.control?.onFocus?.();
}

type Props = Pick<Real.ViewProps, 'role' | 'aria-label' | 'onLayout'> & {
  ref?: Ref<unknown> | undefined;
  style?: Real.StyleProp<unknown>;
  numberOfLines?: number | undefined;
  selectable?: boolean | undefined;
  control?: Control | undefined;
  takesFocus?: boolean | undefined;
  onClick?: (() => void) | undefined;
  children?: ReactNode;
};

/**
 * Makes a component that draws a plain div. Style, handlers and the rest of the view's props never
 * reach the div: they go to the map, where the layout reads them.
 */
const element = (kind: NativeView['kind']) =>
  function Native({ ref, role, 'aria-label': label, takesFocus, onClick, children, ...view }: Props) {
    const own = useRef<HTMLDivElement>(null);
    useImperativeHandle(ref, () => own.current, []);
    // Without a list of dependencies this runs after every render, so the map holds the latest
    // props. It must stay above the effect that gives the focus, which looks up onFocus in this
    // very entry.
    useLayoutEffect(() => {
      if (own.current) views.set(own.current, { kind, ...view });
    });
    useLayoutEffect(() => {
      // Runs on mounting and when takesFocus changes; a later render with the same value doesn't
      // pull the focus back.
      if (takesFocus && own.current) giveFocus(own.current);
    }, [takesFocus]);
    return (
      <div ref={own} role={role} aria-label={label} onClick={onClick}>
        {children}
      </div>
    );
  };

export const View = element('view');
export const Text = element('text');
export const Image = element('picture');
const Scroll = element('scroll');

type PressableProps = Omit<Real.PressableProps, 'children' | 'style'> & Props;

export function Pressable({ onPress, onPressIn, disabled, focusable, ...props }: PressableProps) {
  const { hasTVPreferredFocus, nextFocusUp, nextFocusDown, nextFocusLeft, nextFocusRight } = props;
  const { role, 'aria-label': label, ref, style, children, onFocus, onBlur } = props;
  // Handlers are called with undefined for their event, so one that reads from it fails here.
  const event = undefined as never;
  // Passed on only while the element can be reached: a disabled or unfocusable one has no control
  // at all.
  const control = {
    next: { up: nextFocusUp, down: nextFocusDown, left: nextFocusLeft, right: nextFocusRight },
    onFocus: () => onFocus?.(event),
    onBlur: () => onBlur?.(event),
  };
  return (
    <View
      {...{ ref, role, 'aria-label': label, style }}
      control={focusable === false || disabled ? undefined : control}
      takesFocus={hasTVPreferredFocus}
      onClick={() => {
        if (disabled) return;
        onPressIn?.(event);
        onPress?.(event);
        // Where Android doesn't know that it drives a television, it tells of the click too.
        onPress?.(event);
      }}
    >
      {children}
    </View>
  );
}

/** Takes the focus itself when nothing in it can. */
export function ScrollView({ style, contentContainerStyle, scrollEnabled, children }: Real.ScrollViewProps) {
  // The empty control makes it reachable without any handlers. The caller's style comes second and
  // so overrides the defaults.
  return (
    <Scroll
      control={scrollEnabled === false ? undefined : {}}
      style={[{ flexGrow: 1, flexShrink: 1, overflow: 'scroll' }, style]}
    >
      <View style={contentContainerStyle}>{children}</View>
    </Scroll>
  );
}

/** As high as one line and the frame that Android leaves around it. */
export function TextInput({ style, value, placeholder, readOnly, autoFocus, ...props }: Real.TextInputProps) {
  // An empty value shows the placeholder, as it counts for nothing in the choice below. With the
  // default font one line is 14 * 1.327 = 18.578 high, rounded up to 19, and the padding makes it
  // 39.
  const event = undefined as never;
  const control = { onFocus: () => props.onFocus?.(event), onBlur: () => props.onBlur?.(event) };
  return (
    <Text
      aria-label={props['aria-label']}
      control={readOnly ? undefined : control}
      takesFocus={autoFocus}
      style={[{ paddingVertical: 10 }, style]}
    >
      {value || placeholder}
    </Text>
  );
}

export function ActivityIndicator({ size = 'small', style }: Real.ActivityIndicatorProps) {
  // A number is taken as it is, 'large' means 36, and anything else 20.
  const side = typeof size === 'number' ? size : size === 'large' ? 36 : 20;
  return (
    <View style={[{ alignItems: 'center', justifyContent: 'center' }, style]}>
      <Image style={{ width: side, height: side }} />
    </View>
  );
}

/**
 * View and Text come after the spread and so win over exports of the same name. They are the plain
 * ones: animated values stay in the style until flatten() reads them.
 */
export const Animated = { ...Animations, View, Text };
/**
 * Returns what it is given, so it serves both as a curve and as a wrapper: Easing.in(Easing.ease)
 * gives back the same straight curve. inOut ignores its argument and returns that curve too.
 */
const curve = (time: number) => time;
export const Easing = { ease: curve, linear: curve, cubic: curve, in: curve, out: curve, inOut: () => curve };

export const StyleSheet = {
  create: <T,>(styles: T) => styles,
  absoluteFill: { position: 'absolute', left: 0, right: 0, top: 0, bottom: 0 },
};

/** The television's picture, in layout units, and how many pixels make one of them. */
export const screen = { width: 960, height: 540, scale: 2 };
/**
 * Hands out the shared object itself. A test that changes it reaches the next render and the next
 * layout, but causes no render.
 */
export const useWindowDimensions = () => screen;
export const PixelRatio = { get: () => screen.scale };
