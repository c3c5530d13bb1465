export interface UpdateManifest {
  id?: string;
  createdAt?: string;
  /** The version that the update's own configuration names. */
  version?: string;
}

export interface PendingUpdate {
  isAvailable: boolean;
  isPending: boolean;
  available?: UpdateManifest;
}

export type UpdateCheck =
  { isAvailable: true; manifest: UpdateManifest } | { isAvailable: false; reason?: string };

/** The server may have replaced its offer since the last check. */
export type UpdateFetch = { isNew: true; manifest: UpdateManifest } | { isNew: false };

/** The over-the-air updater of the application's logic. The facts are readable before anything else is loaded. */
export interface Updater {
  readonly isEnabled: boolean;
  readonly isEmbeddedLaunch: boolean;
  readonly channel: string | null;
  readonly runtimeVersion: string | null;
  readonly updateId: string | null;
  readonly manifest: UpdateManifest | null;
  check(): Promise<UpdateCheck>;
  /** False when the server hands out none. One that is already on the disk counts as new, too. */
  fetch(): Promise<UpdateFetch>;
  /**
   * Ends this process and starts another, which begins with the newest update on the disk. Settles or rejects when the
   * system didn't do so.
   */
  reload(): Promise<void>;
  readonly pending: PendingUpdate;
  subscribe(listener: (pending: PendingUpdate) => void): () => void;
}
