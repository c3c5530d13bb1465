import { readFileSync, statSync } from 'node:fs';
import path from 'node:path';

import { decodedPath, failure } from './service/answers';
import { fileResponse } from './service/fileResponse';

/** The player as large as its window: to a browser, a television of that many units. */
export const PLAYER = '/player';

/** The player as a television shows it, on a whole window. */
export function serveTelevision(request: Request): Response {
  const file = 'television.html';
  return fileResponse(file, readFileSync(new URL(file, import.meta.url)), request);
}

/** Answers with the player's built page, which gets `headScript` to read before anything of its own. */
export function servePage(folder: string, headScript: string, request: Request): Response {
  const wanted = decodedPath(request);
  if (wanted === null) return failure(400);
  if (wanted === PLAYER) {
    const html = readFileSync(path.join(folder, 'index.html'), 'utf8');
    const page = html.replace('<head>', (head) => head + headScript);
    return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } });
  }
  const file = path.resolve(folder, `.${wanted}`);
  const isInside = file.startsWith(path.resolve(folder) + path.sep);
  if (!isInside || !statSync(file, { throwIfNoEntry: false })?.isFile()) return failure(404);
  return fileResponse(file, readFileSync(file), request);
}
