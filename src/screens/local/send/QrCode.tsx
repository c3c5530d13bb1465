import { useMemo } from 'react';
import { PixelRatio, StyleSheet, View } from 'react-native';
import qrcode from 'qrcode-generator';

interface QrCodeProps {
  text: string;
  /** Of the dark part, at most: its squares are whole pixels, or a phone would see lines between them. */
  size: number;
}

/** Dark on light, with the light frame that phones need to find it. */
export function QrCode({ text, size }: QrCodeProps) {
  const { count, runs } = useMemo(() => findDarkRuns(text), [text]);
  const pixels = PixelRatio.get();
  const square = Math.max(1, Math.floor((size * pixels) / count)) / pixels;
  const side = square * (count + 2 * FRAME);
  return (
    <View role="img" aria-label="QR code do endereço" style={[styles.light, { width: side, height: side }]}>
      {runs.map(({ row, column, length }) => (
        <View
          key={`${row}:${column}`}
          style={[
            styles.dark,
            {
              top: (row + FRAME) * square,
              left: (column + FRAME) * square,
              width: length * square,
              height: square,
            },
          ]}
        />
      ))}
    </View>
  );
}

/** In squares. */
const FRAME = 4;

interface Run {
  row: number;
  column: number;
  length: number;
}

/** Neighbours in a row become one view: a television has a few hundred of them to draw instead of a thousand. */
function findDarkRuns(text: string): { count: number; runs: Run[] } {
  const code = qrcode(0, 'M');
  code.addData(text);
  code.make();
  const count = code.getModuleCount();
  const runs: Run[] = [];
  for (let row = 0; row < count; row += 1) {
    let run: Run | null = null;
    for (let column = 0; column < count; column += 1) {
      if (!code.isDark(row, column)) run = null;
      else if (run) run.length += 1;
      else runs.push((run = { row, column, length: 1 }));
    }
  }
  return { count, runs };
}

const styles = StyleSheet.create({
  light: { backgroundColor: '#FFFFFF' },
  dark: { position: 'absolute', backgroundColor: '#000000' },
});
