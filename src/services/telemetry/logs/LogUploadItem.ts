import * as v from 'valibot';

/** A log line as it waits for the server. The schema looks at what comes back from storage. */
export const LogUploadItemSchema = v.object({
  id: v.string(),
  createdAt: v.string(),
  isRepeated: v.optional(v.boolean()),
  log: v.object({
    id: v.string(),
    timestamp: v.string(),
    level: v.picklist(['debug', 'info', 'warn', 'error']),
    tag: v.string(),
    message: v.string(),
    data: v.optional(v.unknown()),
  }),
});

export type LogUploadItem = v.InferOutput<typeof LogUploadItemSchema>;
export type UploadedLog = LogUploadItem['log'];
