/** Reading the playlist items that the server sends, whichever way they come. */
import * as v from 'valibot';

import { asRecord, asText } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';
import type { Media } from './Media';
import { inferTypeFromUrl } from './urls';

const text = v.exactOptional(v.string());
const clearableText = v.exactOptional(v.nullable(v.string()));
const flag = v.exactOptional(v.boolean());
/** The server sends some numbers as texts. */
const number = v.exactOptional(v.pipe(v.unknown(), v.transform(toNumber), v.number()));

const optimizationSchema = v.object({
  versionTs: v.exactOptional(v.union([v.string(), v.number()])),
  md5: text,
  optimizedSize: number,
});

/** Without the fields that the media cache adds: no server decides which file of the device is a media. */
const fieldsSchema = v.object({
  id: v.exactOptional(v.pipe(v.union([v.string(), v.number()]), v.transform(String))),
  type: v.exactOptional(v.picklist(['image', 'video', 'text'])),
  title: text,
  description: text,
  content: text,
  url: text,
  urlFallback: text,
  thumbnailUrl: text,
  thumbnailUrlFallback: text,
  thumbnail: text,
  thumbnail_url: text,
  duration: number,
  displayDuration: number,
  isActive: flag,
  status: text,
  scheduleStart: clearableText,
  scheduleEnd: clearableText,
  scheduleDays: v.exactOptional(v.nullable(v.array(v.number()))),
  scheduleTz: clearableText,
  expiresAt: clearableText,
  metadata: v.exactOptional(
    v.pipe(
      v.record(v.string(), v.unknown()),
      v.transform((metadata) => ({
        ...metadata,
        optimization: readFields(optimizationSchema, metadata['optimization']),
      })),
    ),
  ),
  optimized: flag,
  deliverySha256: text,
  size: number,
  mimetype: text,
});

export function readMediaFields(item: unknown): Partial<Media> {
  return readFields(fieldsSchema, item);
}

/** An item of a pushed list. Null for one without an id. */
export function toMedia(item: unknown): Media | null {
  const fields = readMediaFields(item);
  if (!fields.id) return null;
  const { type, url, duration, displayDuration } = fields;
  return {
    ...fields,
    id: fields.id,
    type: type ?? inferTypeFromUrl(url, fields.mimetype),
    title: fields.title ?? asText(asRecord(item)['name']) ?? '',
    ...withoutAbsent({
      duration: duration ?? displayDuration,
      displayDuration: displayDuration ?? duration,
    }),
  };
}

/** Leaves out what it can't read: one bad field must not cost the screen an item, nor one bad item the playlist. */
function readFields<Schema extends v.GenericSchema>(schema: Schema, value: unknown): v.InferOutput<Schema> {
  const checked = v.safeParse(schema, value);
  if (checked.success) return checked.output;
  const unreadable = new Set(checked.issues.map(({ path }) => path?.[0].key));
  const fields = Object.entries(asRecord(value)).filter(([name]) => !unreadable.has(name));
  return v.parse(schema, Object.fromEntries(fields));
}

function toNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}
