import type { UpdateCheck, UpdateManifest } from '../../platform';

type Manifest = UpdateManifest | null | undefined;

export const getManifestJsVersion = (manifest: Manifest): string | null => manifest?.version || null;

export const getManifestCreatedAt = (manifest: Manifest): string | null => manifest?.createdAt ?? null;

/** Why the server offers nothing. */
export const getUpdateReason = (answer: UpdateCheck): string | null =>
  answer.isAvailable ? null : (answer.reason ?? null);
