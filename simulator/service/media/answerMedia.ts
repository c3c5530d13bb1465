/*
 * Finds the file and version that an address names, builds the full answer, and lets the
 * conditions spoil it. An unknown name gets 404 before any trouble applies.
 */
import { failure } from '../answers';
import type { Conditions } from '../conditions';
import { fileResponse } from '../fileResponse';
import { troubled } from '../troubled';
import { mediaFile } from './files';
import { addressed } from './playlists';

const FIRST_MADE_AT = Date.UTC(2026, 0, 5, 12);
const DAY_MS = 86_400_000;

/** Answers with a media file, or with the trouble that the conditions make of it. */
export function answerMedia(request: Request, conditions: Readonly<Conditions>): Response {
  const { name, version } = addressed(new URL(request.url));
  const bytes = mediaFile(name, version);
  if (!bytes) return failure(404);
  // Each version is dated a day after the one before, so a date kept from version 0 is out of date
  // for version 1.
  const whole = fileResponse(name, bytes, request, new Date(FIRST_MADE_AT + version * DAY_MS));
  const { mediaTrouble, troubledFile } = conditions;
  // Without a `troubledFile` the trouble is that of all files.
  const isSpared = troubledFile !== null && troubledFile !== name;
  return troubled(request, whole, bytes, isSpared ? 'none' : mediaTrouble);
}
