// Cutting the subject of an image out of its background, as a job.

import { boolean, nullish, object, text, withDefault } from '../json';

export const BackgroundRemovalCallbackSchema = object(() => ({
  error: nullish(text()),
  jobId: text(),
  outputUrl: nullish(text()),
  success: withDefault(boolean(), true),
}));

export const BgRemovalStatusResponseSchema = object(() => ({
  jobId: text(),
  outputUrl: nullish(text()),
  status: text(),
}));

export const EditorRemoveBackgroundRequestSchema = object(() => ({
  imageUrl: text(),
  query: withDefault(text(), ''),
}));

export const RemoveBackgroundResponseSchema = object(() => ({
  jobId: text(),
  status: text(),
}));
