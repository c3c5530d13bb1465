/** What a screen asks and tells of its radio. */
import * as v from 'valibot';

import { RadioPlaybackDeltaSchema } from '../../../src/contracts/apiContracts';
import { failure } from '../answers';
import type { Conditions } from '../conditions';
import { fileResponse } from '../fileResponse';
import { troubled } from '../troubled';
import { radioFile } from './programmes';

export const RADIO_FILE = /^\/api\/radio\/audios\/([^/]+)\/file$/;
export const RADIO_COUNTS = /^\/api\/tvs\/[^/]+\/radio\/metrics$/;

/** The contract leaves open what is told of each audio. */
const AudioCountsSchema = v.object({ audio_id: v.string(), plays: v.number(), on_air_sec: v.number() });

/** What the radio has done on a day, since it was last told. */
export const RadioCountsSchema = v.pipe(
  RadioPlaybackDeltaSchema,
  v.check(({ perAudio }) => v.is(v.array(AudioCountsSchema), perAudio), 'Invalid perAudio'),
);

export function answerRadioFile(
  id: string,
  request: Request,
  { radioTrouble }: Readonly<Conditions>,
): Response {
  const bytes = radioFile(id);
  if (!bytes) return failure(404);
  return troubled(request, fileResponse(`${id}.wav`, bytes, request), bytes, radioTrouble);
}
