/** Which of the files that a phone sends are taken. Their content decides, not what the phone calls them. */
import { type MagicSignature, PHONE_FORMATS } from '../media/formats';
import {
  ALLOWED_UPLOAD_MIME_TYPES,
  MAX_UPLOAD_BYTES,
  MAX_UPLOAD_MB,
  type UploadMimeType,
} from './uploadLimits';

export type RejectionReason =
  'mime_not_allowed' | 'content_mismatch' | 'too_large' | 'empty_file' | 'invalid_name';

export type UploadVerdict =
  | { valid: true; detectedMime: UploadMimeType; safeFileName: string }
  | { valid: false; reason: RejectionReason; detectedMime?: UploadMimeType };

/** So many bytes tell every type. */
export const MAGIC_HEADER_SIZE = 16;

const REJECTION_TEXTS: Readonly<Record<RejectionReason, string>> = {
  mime_not_allowed: 'Formato não suportado. Envie foto (JPG/PNG/WebP) ou vídeo (MP4/WebM).',
  content_mismatch: 'O arquivo não corresponde ao tipo informado.',
  too_large: `Arquivo maior que ${MAX_UPLOAD_MB} MB.`,
  empty_file: 'Arquivo vazio.',
  invalid_name: 'Nome de arquivo inválido.',
};

export const describeRejection = (reason: RejectionReason): string => REJECTION_TEXTS[reason];

export const isAllowedMime = (type: string): type is UploadMimeType =>
  ALLOWED_UPLOAD_MIME_TYPES.some((allowed) => allowed === type);

export function detectMimeFromMagicBytes(header: Uint8Array): UploadMimeType | null {
  return PHONE_FORMATS.find(({ signature }) => holds(header, signature))?.type ?? null;
}

function holds(header: Uint8Array, signature: MagicSignature): boolean {
  return Object.entries(signature).every(([place, letters]) =>
    [...letters].every((letter, index) => header[Number(place) + index] === letter.charCodeAt(0)),
  );
}

/** Nothing of the name that the phone gave gets into the stored one. */
export function buildSafeFileName(
  type: UploadMimeType,
  now = Date.now(),
  random = Math.floor(Math.random() * 1_000_000),
): string {
  const extension = PHONE_FORMATS.find((format) => format.type === type)?.extensions[0];
  return `upload_${now}_${random}.${extension}`;
}

export function validateUpload(
  declaredType: string,
  size: number,
  header: Uint8Array,
  now = Date.now(),
): UploadVerdict {
  if (size <= 0) return { valid: false, reason: 'empty_file' };
  if (size > MAX_UPLOAD_BYTES) return { valid: false, reason: 'too_large' };
  if (!isAllowedMime(declaredType)) return { valid: false, reason: 'mime_not_allowed' };
  const detectedMime = detectMimeFromMagicBytes(header);
  if (!detectedMime) return { valid: false, reason: 'content_mismatch' };
  if (detectedMime !== declaredType) return { valid: false, reason: 'content_mismatch', detectedMime };
  return { valid: true, detectedMime, safeFileName: buildSafeFileName(detectedMime, now) };
}
