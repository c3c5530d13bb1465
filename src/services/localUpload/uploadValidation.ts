/** Which of the files that a phone sends are taken. Their content decides, not what the phone calls them. */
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

interface MagicSignature {
  mime: UploadMimeType;
  offset: number;
  bytes: readonly number[];
  /** What the bytes alone leave open. */
  test?: (header: Uint8Array) => boolean;
}

/** So many bytes tell every type. */
export const MAGIC_HEADER_SIZE = 16;

const ascii = (text: string): number[] => [...text].map((letter) => letter.charCodeAt(0));
const holdsAt = (header: Uint8Array, offset: number, bytes: readonly number[]): boolean =>
  bytes.every((byte, index) => header[offset + index] === byte);

const SIGNATURES: readonly MagicSignature[] = [
  { mime: 'image/jpeg', offset: 0, bytes: [0xff, 0xd8, 0xff] },
  { mime: 'image/png', offset: 0, bytes: [0x89, ...ascii('PNG\r\n'), 0x1a, 0x0a] },
  // A RIFF container may as well hold sound or an old film.
  {
    mime: 'image/webp',
    offset: 0,
    bytes: ascii('RIFF'),
    test: (header) => holdsAt(header, 8, ascii('WEBP')),
  },
  { mime: 'video/mp4', offset: 4, bytes: ascii('ftyp') },
  { mime: 'video/webm', offset: 0, bytes: [0x1a, 0x45, 0xdf, 0xa3] },
];

const EXTENSIONS: Readonly<Record<UploadMimeType, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
};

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
  const match = SIGNATURES.find(
    ({ offset, bytes, test }) => holdsAt(header, offset, bytes) && (test?.(header) ?? true),
  );
  return match?.mime ?? null;
}

/** Nothing of the name that the phone gave gets into the stored one. */
export function buildSafeFileName(
  type: UploadMimeType,
  now = Date.now(),
  random = Math.floor(Math.random() * 1_000_000),
): string {
  return `upload_${now}_${random}.${EXTENSIONS[type]}`;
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
