/** What the media cache tells of its downloads, in the server's own spelling. Times are ISO 8601. */

interface DownloadEvent {
  media_id: string;
  media_title: string;
  media_type: string;
  timestamp: string;
}

export interface DownloadStartedEvent extends DownloadEvent {
  /** As the server announced it. */
  file_size?: number;
  attempt: number;
  max_attempts: number;
}

export interface DownloadCompletedEvent extends DownloadEvent {
  file_size: number;
  download_duration_ms: number;
}

export interface DownloadFailedEvent extends DownloadEvent {
  error_code: string;
  error_message: string;
  is_permanent: boolean;
  attempt: number;
  max_attempts: number;
  will_retry: boolean;
}

export interface DownloadedMediaStatus {
  media_id: string;
  status: 'downloaded';
  file_size: number;
  downloaded_at?: string;
}
