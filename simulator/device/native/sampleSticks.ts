/** Sticks as people bring them into a shop. */
import { copyFileSync, linkSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const SAMPLE_FOLDER = fileURLToPath(new URL('../../sample/', import.meta.url));
const MANY = 5000;

type Fill = (put: (name: string, sample: string) => void, folder: string) => void;

const STICKS: Readonly<Record<string, Fill>> = {
  OFERTAS(put) {
    put('Oferta #1.jpg', 'frutas-da-semana.jpg');
    put('50% off.jpg', 'paes-da-manha.jpg');
    put('Água de coco.jpg', 'horario.jpg');
    put('Vídeos/Café fresco.mp4', 'cafe-fresco.mp4');
    put('Vídeos/Fim de tarde.mp4', 'fim-de-tarde.mp4');
  },

  'DO MAC'(put, folder) {
    const write = (name: string, text: string) => writeFileSync(path.join(folder, name), text);
    for (const fruit of ['banana', 'laranja', 'maca', 'uva']) {
      put(`${fruit}.jpg`, `${fruit}.jpg`);
      write(`._${fruit}.jpg`, 'Mac OS X');
    }
    put('.Trashes/501/velha.jpg', 'horario.jpg');
    put('$RECYCLE.BIN/velha.jpg', 'horario.jpg');
    write('.DS_Store', 'Bud1');
  },

  CHEIO(put, folder) {
    const nameOf = (number: number) => `foto-${String(number).padStart(4, '0')}.jpg`;
    put(nameOf(1), 'maca.jpg');
    for (let number = 2; number <= MANY; number += 1) {
      linkSync(path.join(folder, nameOf(1)), path.join(folder, nameOf(number)));
    }
  },

  'SEM CODEC'(_, folder) {
    for (const name of ['um.mp4', 'dois.mp4', 'três.mp4'])
      writeFileSync(path.join(folder, name), 'HEVC 10 bit');
  },
};

export const SAMPLE_STICKS = Object.keys(STICKS);

export function fillSampleStick(name: string, folder: string): void {
  mkdirSync(folder);
  const put = (target: string, sample: string) => {
    const file = path.join(folder, target);
    mkdirSync(path.dirname(file), { recursive: true });
    copyFileSync(path.join(SAMPLE_FOLDER, sample), file);
  };
  STICKS[name]?.(put, folder);
}
