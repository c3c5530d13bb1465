import type { Files } from '../../../platform';
import type { ReceivedFile } from './receivedFile';

/** Pictures, films and songs begin with bytes that no text has. */
const NO_TEXT = /[\0-\x08\x0e-\x1a\x1c-\x1f]/;

/** The login page of a shop's WiFi, or a firewall's refusal, comes with status 200 in place of any file. */
export async function refusePage(file: ReceivedFile, files: Files): Promise<void> {
  const { contentType } = file;
  const isCalledText = /^\s*(text\/|application\/json)/i.test(contentType ?? '');
  if (contentType && !isCalledText) return;
  const beginning = await beginningOf(file, files);
  // Some web servers call every file a text that they don't know the ending of.
  const isPage = isCalledText ? !NO_TEXT.test(beginning) : /^\s*(<!doctype html|<html|\{)/i.test(beginning);
  if (isPage) throw new Error(`Not a media file: ${contentType ?? 'page'}`);
}

async function beginningOf({ path, size }: ReceivedFile, files: Files): Promise<string> {
  return atob(await files.readBase64(path, { position: 0, length: Math.min(size, 64) }));
}
