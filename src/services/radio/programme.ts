/** What the server sends as the radio's programme, and what the screen keeps of it. */
import * as v from 'valibot';

/** Absent when it isn't what it should be: one odd field must not cost the song, nor one song the programme. */
const known = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.nullish(schema), undefined);

const timeWindowSchema = v.object({
  /** "HH:MM" */
  start: v.string(),
  end: v.string(),
});

/** Each that can be read. */
const listOf = <Schema extends v.GenericSchema>(item: Schema) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((items) =>
      items.flatMap((candidate): v.InferOutput<Schema>[] => {
        const checked = v.safeParse(item, candidate);
        return checked.success ? [checked.output] : [];
      }),
    ),
  );

const configSchema = v.looseObject({
  enabled: v.fallback(v.optional(v.boolean(), false), false),
  /** 0 to 1. */
  radioVolume: known(v.number()),
  ducking: known(
    v.object({
      enabled: v.optional(v.boolean(), true),
      /** "soft", "medium" or "strong" */
      intensity: v.optional(v.string(), 'medium'),
    }),
  ),
  silenceWindows: known(
    listOf(v.object({ ...timeWindowSchema.entries, weekdays: known(v.array(v.number())) })),
  ),
});

const audioSchema = v.looseObject({
  id: v.string(),
  url: known(v.string()),
  sizeBytes: known(v.number()),
  /** Marks the content: equal marks, equal sound. Not a digest of the file. */
  checksum: known(v.string()),
  /** "musica" is a song, all else a spot. */
  typeSlug: v.fallback(v.optional(v.string(), ''), ''),
  enabled: v.fallback(v.optional(v.boolean(), true), true),
  frequency: known(v.object({ everyMinutes: known(v.number()), everyNSongs: known(v.number()) })),
  dateStart: known(v.string()),
  dateEnd: known(v.string()),
  /** From 0 for Monday. None means every day. */
  weekdays: known(v.array(v.number())),
  /** None means all day. */
  timeWindows: known(listOf(timeWindowSchema)),
  /** The spot plays only while this item of the playlist is shown. */
  linkedMediaId: known(v.string()),
  /** Sound levels at both ends of the track, in dB. */
  energyStart: known(v.array(v.number())),
  energyEnd: known(v.array(v.number())),
  loudnessLufs: known(v.number()),
  durationMs: known(v.number()),
});

const indexEntrySchema = v.object({
  audioId: v.string(),
  /** The empty text when the audio had none. */
  checksum: v.string(),
  /** The empty text when the file is missing. */
  path: v.string(),
  state: v.picklist(['ready', 'missing']),
  /** The player couldn't play the file, and another one was asked for. */
  wasRefused: v.optional(v.boolean()),
});

export const programmeSchema = v.object({
  version: v.fallback(v.nullish(v.string(), null), null),
  config: configSchema,
  audios: v.fallback(v.nullish(listOf(audioSchema), null), null),
});

export const snapshotSchema = v.object({
  version: v.optional(v.nullable(v.string()), null),
  config: v.optional(v.nullable(configSchema), null),
  audios: v.optional(listOf(audioSchema), []),
  index: v.optional(v.record(v.string(), indexEntrySchema), {}),
});

/** When and how loud the radio plays. */
export type RadioConfig = v.InferOutput<typeof configSchema>;

/** A song or a spot, with the rules of when it plays. */
export type RadioAudioEntry = v.InferOutput<typeof audioSchema>;

export interface RadioProgramme {
  readonly version: string | null;
  readonly config: RadioConfig;
  readonly audios: readonly RadioAudioEntry[];
}

/** What came in a `radio_config_update`. Without a list, the one before stays. */
export type RadioUpdate = Omit<RadioProgramme, 'audios'> & {
  readonly audios: RadioProgramme['audios'] | null;
};

/** What is known of an audio's file. */
export type RadioIndexEntry = v.InferOutput<typeof indexEntrySchema>;

/** By the audio's id. */
export type RadioIndex = Readonly<Record<string, RadioIndexEntry>>;

/** The programme in force, and where its files are. */
export interface RadioSnapshot {
  version: string | null;
  config: RadioConfig | null;
  audios: readonly RadioAudioEntry[];
  index: RadioIndex;
}

export interface RadioStateReport {
  /** Of the programme in force. */
  applied_version: string | null;
  /** Audios of that programme whose files aren't on the disk. */
  missing_audio_ids: string[];
}

/** Takes what the radio has to tell of itself. */
export type RadioTelemetry = (name: string, data: Readonly<Record<string, unknown>>) => void;
