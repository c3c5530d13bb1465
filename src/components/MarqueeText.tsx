import { useEffect, useState } from 'react';
import {
  Animated,
  type LayoutChangeEvent,
  StyleSheet,
  type StyleProp,
  type TextStyle,
  View,
} from 'react-native';

import { HAS_NATIVE_ANIMATIONS } from '../platform/nativeAnimations';
import { FittedText } from './FittedText';

interface MarqueeTextProps {
  text: string;
  style?: StyleProp<TextStyle>;
  /** In layout units per second. */
  speed?: number;
  /** How long the beginning stands still, in milliseconds. */
  delay?: number;
  numberOfLines?: number;
}

const END_GAP = 20;
const END_PAUSE_MS = 500;

/** Text that scrolls sideways when it is wider than its room, and else lies still. Another text begins anew. */
export const MarqueeText = (props: MarqueeTextProps) => <Marquee key={props.text} {...props} />;

function Marquee({ text, style, speed = 30, delay = 1000, numberOfLines = 1 }: MarqueeTextProps) {
  const [room, setRoom] = useState(0);
  const [length, setLength] = useState(0);
  const [offset] = useState(() => new Animated.Value(0));
  const isScrolling = room > 0 && length > room;
  const distance = isScrolling ? length - room + END_GAP : 0;

  useEffect(() => {
    if (distance === 0) return undefined;
    const moveTo = (toValue: number, duration: number) =>
      Animated.timing(offset, { toValue, duration, useNativeDriver: HAS_NATIVE_ANIMATIONS });
    const loop = Animated.loop(
      Animated.sequence([
        moveTo(-distance, (distance / speed) * 1000),
        Animated.delay(END_PAUSE_MS),
        moveTo(0, 0),
        Animated.delay(delay),
      ]),
    );
    const start = setTimeout(() => loop.start(), delay);
    return () => {
      clearTimeout(start);
      loop.stop();
      offset.setValue(0);
    };
  }, [offset, distance, speed, delay]);

  const look = [styles.text, style];
  return (
    <View style={styles.room} onLayout={(event) => setRoom(widthOf(event))}>
      <View style={styles.ruler} aria-hidden>
        <FittedText
          style={look}
          numberOfLines={1}
          // Rounding makes the width waver by less than a unit.
          onLayout={(event) =>
            setLength((known) => (Math.abs(widthOf(event) - known) < 1 ? known : widthOf(event)))
          }
        >
          {text}
        </FittedText>
      </View>
      <Animated.View style={[{ transform: [{ translateX: offset }] }, isScrolling && { width: length + 1 }]}>
        <FittedText style={look} numberOfLines={numberOfLines}>
          {text}
        </FittedText>
      </Animated.View>
    </View>
  );
}

const widthOf = ({ nativeEvent }: LayoutChangeEvent): number => nativeEvent.layout.width;

const styles = StyleSheet.create({
  room: { width: '100%', overflow: 'hidden' },
  // Wide enough for the text to lie in it as it would without an end.
  ruler: { position: 'absolute', left: 0, top: 0, width: 20_000, flexDirection: 'row', opacity: 0 },
  text: { fontSize: 16, color: '#FFFFFF', includeFontPadding: false },
});
