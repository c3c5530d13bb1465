import type { Files } from '../files';
import type { DeviceChannel } from './DeviceChannel';

/** What an answer takes on its way from the device process. */
const MARGIN_MS = 5_000;

/** As a television's own module. */
const SILENCE_MS = 60_000;

export function remoteFiles(
  channel: DeviceChannel,
  directories: Pick<Files, 'documentDirectory' | 'cacheDirectory'>,
): Files {
  return {
    documentDirectory: directories.documentDirectory,
    cacheDirectory: directories.cacheDirectory,
    info: (path, { md5 = false } = {}) => channel.call('files.info', path, md5),
    readText: (path) => channel.call('files.readText', path),
    writeText: (path, text) => channel.call('files.writeText', path, text),
    readBase64: (path, range) => channel.call('files.readBase64', path, range ?? null),
    makeDirectory: (path) => channel.call('files.makeDirectory', path),
    list: (path) => channel.call('files.list', path),
    move: (from, to) => channel.call('files.move', from, to),
    delete: (path) => channel.call('files.delete', path),
    sha256: (path) => channel.call('files.sha256', path),
    freeSpace: () => channel.call('files.freeSpace'),
    totalSpace: () => channel.call('files.totalSpace'),
    download: ({
      url,
      to,
      headers = {},
      resume = false,
      md5 = false,
      idleTimeoutMs = SILENCE_MS,
      signal,
      onProgress,
    }) =>
      channel.follow({ timeoutMs: idleTimeoutMs + MARGIN_MS, signal, onProgress }, 'files.download', {
        url,
        to,
        headers,
        resume,
        md5,
        idleTimeoutMs,
      }),
  };
}
