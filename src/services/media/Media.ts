export type MediaType = 'image' | 'video' | 'text';

/** What the server's optimiser made of an item. */
interface MediaOptimization {
  versionTs?: string | number;
  md5?: string;
  optimizedSize?: number;
}

/** One item of the playlist. Durations are in seconds, times ISO 8601. */
export interface Media {
  id: string;
  type: MediaType;
  title?: string;
  description?: string;
  content?: string;
  url?: string;
  urlFallback?: string;
  thumbnailUrl?: string;
  thumbnailUrlFallback?: string;
  /** Other spellings of `thumbnailUrl`, by which the server names it at times. */
  thumbnail?: string;
  thumbnail_url?: string;
  duration?: number;
  displayDuration?: number;
  isActive?: boolean;
  status?: string;
  scheduleStart?: string | null;
  scheduleEnd?: string | null;
  scheduleDays?: readonly number[] | null;
  scheduleTz?: string | null;
  expiresAt?: string | null;
  metadata?: Readonly<Record<string, unknown>> & { optimization?: MediaOptimization; duration?: unknown };
  optimized?: boolean;
  deliverySha256?: string;
  size?: number;
  mimetype?: string;

  // What the media cache knows of the item's file.
  localPath?: string;
  isDownloaded?: boolean;
  /** 0 to 100. */
  downloadProgress?: number;
  downloadInProgress?: boolean;
  downloadedAt?: string;
  fileSize?: number;
  /** Where the file came from. */
  downloadSourceUrl?: string;
  /** Which version of it, as the server's optimiser numbers them. */
  downloadVersion?: string;
  /** How often it has come again because no player could open it. */
  replacements?: number;
}
