import * as v from 'valibot';

const Text = v.string();
const Positive = v.pipe(v.number(), v.integer(), v.minValue(1));

/** A package that the server offers. */
export const NativeUpdatePayloadSchema = v.object({
  version: Text,
  versionCode: Positive,
  abi: Text,
  url: v.pipe(Text, v.url()),
  sha256: v.nullish(Text),
  /** Hexadecimal or Base64. */
  md5: v.nullish(Text),
  /** Of the certificate that the package is signed with; an empty text stands for any. */
  signatureSha256: Text,
  sizeBytes: v.nullish(Positive),
  /** Any other, such as "auto", leaves it to the device. */
  installMethod: v.fallback(v.nullish(v.picklist(['silent', 'assisted'])), null),
});
export type NativeUpdatePayload = v.InferOutput<typeof NativeUpdatePayloadSchema>;

export type InstallMethod = 'silent' | 'assisted';
