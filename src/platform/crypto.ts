export type DigestAlgorithm = 'MD5' | 'SHA-1' | 'SHA-256';

export interface Digests {
  /** False on a device without the facility, whose `hex` then always rejects. */
  readonly available: boolean;
  /** Lower-case hex digest of the text's UTF-8 bytes. */
  hex(algorithm: DigestAlgorithm, text: string): Promise<string>;
}

export interface RandomSource {
  /** Cryptographically secure. Throws where the device has no such source. */
  bytes(count: number): Uint8Array;
}
