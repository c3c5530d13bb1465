const RATE = 8000;
const HEADER_BYTES = 44;
const NOTE_SECONDS = 0.5;
const PEAK = 9000;

/** A melody of plain tones as a WAV file: one note after the other, over and over, for so many seconds. */
export function melody(notesHz: readonly number[], seconds: number): Buffer {
  const samples = Math.round(seconds * RATE);
  const file = Buffer.alloc(HEADER_BYTES + 2 * samples);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  // Uncompressed, one channel, 16 bits a sample.
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(2 * RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(2 * samples, 40);
  for (let index = 0; index < samples; index += 1) {
    const time = index / RATE;
    const note = notesHz[Math.floor(time / NOTE_SECONDS) % notesHz.length] ?? 0;
    // Each note is struck, and fades.
    const level = PEAK * Math.exp((-3 * (time % NOTE_SECONDS)) / NOTE_SECONDS);
    file.writeInt16LE(Math.round(level * Math.sin(2 * Math.PI * note * time)), HEADER_BYTES + 2 * index);
  }
  return file;
}
