import { CryptoDigestAlgorithm, digest } from 'expo-crypto';
import { File } from 'expo-file-system';
import * as FileSystem from 'expo-file-system/legacy';

import { toHex } from '../../lib/toHex';
import type { Files } from '../files';
import { answerOf } from './answerOf';
import { download, removeLeftOvers } from './download';

/** The digest needs the whole file in memory three times over, of which a television has little. */
const LARGEST_DIGEST_BYTES = 8 * 1024 ** 2;
const DIGEST_TIMEOUT_MS = 120_000;

export const androidFiles: Files = {
  documentDirectory: FileSystem.documentDirectory,
  cacheDirectory: FileSystem.cacheDirectory,
  async info(path, { md5 = false } = {}) {
    const info = await answerOf(
      'getInfo',
      FileSystem.getInfoAsync(path, { md5 }),
      md5 ? DIGEST_TIMEOUT_MS : undefined,
    );
    if (!info.exists) return { exists: false };
    const { isDirectory, modificationTime } = info;
    const size = isDirectory ? 0 : info.size;
    return { exists: true, isDirectory, size, modificationTime, ...(info.md5 && { md5: info.md5 }) };
  },
  readText: (path) => answerOf('readText', FileSystem.readAsStringAsync(path)),
  writeText: (path, text) => answerOf('writeText', FileSystem.writeAsStringAsync(path, text)),
  readBase64: (path, range) =>
    answerOf('readBase64', FileSystem.readAsStringAsync(path, { encoding: 'base64', ...range })),
  makeDirectory: (path) =>
    answerOf('makeDirectory', FileSystem.makeDirectoryAsync(path, { intermediates: true })),
  list: (path) => answerOf('list', FileSystem.readDirectoryAsync(path)),
  move: (from, to) => answerOf('move', FileSystem.moveAsync({ from, to })),
  delete: (path) => answerOf('delete', FileSystem.deleteAsync(path, { idempotent: true })),
  async sha256(path) {
    const file = new File(path);
    if (file.size > LARGEST_DIGEST_BYTES) return null;
    const digesting = file.bytes().then((bytes) => digest(CryptoDigestAlgorithm.SHA256, bytes));
    return toHex(new Uint8Array(await answerOf('sha256', digesting, DIGEST_TIMEOUT_MS)));
  },
  freeSpace: () =>
    answerOf(
      'freeSpace',
      removeLeftOvers().then(() => FileSystem.getFreeDiskStorageAsync()),
    ),
  totalSpace: () => answerOf('totalSpace', FileSystem.getTotalDiskCapacityAsync()),
  download,
};
