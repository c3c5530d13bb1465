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

/** The over-the-air updater of the application's logic. The facts are readable before anything else is loaded. */
export interface Updater {
  readonly isEnabled: boolean;
  readonly isEmbeddedLaunch: boolean;
  readonly channel: string | null;
  readonly runtimeVersion: string | null;
  readonly updateId: string | null;
  readonly manifest: UpdateManifest | null;
  check(): Promise<UpdateCheck>;
  /** Tells whether the update is a new one or was already held. */
  fetch(): Promise<{ isNew: boolean }>;
  /** Ends this run of the logic, or rejects. */
  reload(): Promise<void>;
  readonly pending: PendingUpdate;
  subscribe(listener: (pending: PendingUpdate) => void): () => void;
}
