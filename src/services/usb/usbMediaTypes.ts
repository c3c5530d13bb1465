/** What the parts of the USB playlist tell one another about sticks and their files. */
import type { UsbDevice, UsbMediaFile } from '../../platform';
import type { MediaKind } from '../media/formats';
import { IMAGE_DURATION_SECONDS, MAX_LOCAL_MEDIAS, resolveMediaKind } from '../media/localMediaLimits';

export const USB_MAX_MEDIAS = MAX_LOCAL_MEDIAS;
export const USB_IMAGE_DURATION_SECONDS = IMAGE_DURATION_SECONDS;

/** A stick is known by its mount path; its label may be empty. */
export type USBDevice = UsbDevice;

export interface USBMediaFile extends UsbMediaFile {
  /** Made from the path: the same file at the same place has the same one in every scan. */
  id: string;
  type: MediaKind;
  /** The address of a picture of it, once there is one. */
  thumbnail?: string;
  selected: boolean;
}

export interface USBScanProgress {
  phase: 'scanning' | 'thumbnails' | 'complete' | 'error';
  /** Counted from 1; 0 before the first. */
  current: number;
  total: number;
  /** Its name. */
  currentFile?: string;
  errorMessage?: string;
}

export function toUSBMediaFile({
  path,
  filename,
  type,
  size,
  lastModified,
  extension,
}: UsbMediaFile): USBMediaFile {
  return {
    id: generateMediaId(path),
    path,
    filename,
    type: type === 'image' ? 'image' : 'video',
    size,
    lastModified,
    extension,
    selected: false,
  };
}

export function generateMediaId(path: string): string {
  let hash = 0;
  for (let index = 0; index < path.length; index += 1) {
    hash = (Math.imul(31, hash) + path.charCodeAt(index)) | 0;
  }
  return Math.abs(hash).toString(36);
}

/** Many televisions give every stick the same path, and a file can be replaced. */
export const versionOf = ({ size, lastModified }: USBMediaFile): string => `${size}-${lastModified}`;

/** Half of a pair that writes one character, as in a name that was cut: it can't be encoded. */
const HALF_PAIR = /[\uD800-\uDFFF]/gu;

/** Where players find the file: "#", "?" and "%" in its name would mean something else there. */
export const fileAddressOf = (path: string): string =>
  `file://${encodeURI(path.replace(HALF_PAIR, '\uFFFD')).replace(/[#?]/g, encodeURIComponent)}`;

const kindOf = (extension: string) => resolveMediaKind(`.${extension}`);
export const isImageExtension = (extension: string): boolean => kindOf(extension) === 'image';
export const isVideoExtension = (extension: string): boolean => kindOf(extension) === 'video';
export const isSupportedExtension = (extension: string): boolean => kindOf(extension) !== null;
