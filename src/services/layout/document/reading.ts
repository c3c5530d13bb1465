/** Schemas for what an editor wrote, read so that one odd field costs no more than itself. */
import * as v from 'valibot';

import { asRecord } from '../../../lib/records';

export const textOr = (otherwise: string) => v.fallback(v.string(), otherwise);

export const oneOfOr = <const T extends string>(known: readonly T[], otherwise: T) =>
  v.fallback(v.picklist(known), otherwise);

export const numberOr = (otherwise: number) => v.fallback(v.pipe(v.number(), v.finite()), otherwise);

/** For sizes, of which nothing can be drawn when they are negative. */
export const sizeOr = (otherwise: number) =>
  v.fallback(v.pipe(v.number(), v.finite(), v.minValue(0)), otherwise);

export const flagOr = (otherwise: boolean) => v.fallback(v.boolean(), otherwise);

/** Absent when it isn't what it should be. */
export const maybe = <T extends v.GenericSchema>(schema: T) => v.fallback(v.optional(schema), undefined);

/** Without the entries that aren't what they should be. */
export const listOf = <T extends v.GenericSchema>(entry: T) =>
  v.fallback(
    v.pipe(
      v.array(v.unknown()),
      v.transform((values) => values.flatMap((value) => readOrNothing(entry, value))),
    ),
    () => [],
  );

/** Counts as an empty record when it isn't one. */
export const recordOf = <T extends v.ObjectEntries>(fields: T) =>
  v.optional(v.pipe(v.unknown(), v.transform(asRecord), v.object(fields)), {});

function readOrNothing<T extends v.GenericSchema>(schema: T, value: unknown): v.InferOutput<T>[] {
  const read = v.safeParse(schema, value);
  return read.success ? [read.output] : [];
}
