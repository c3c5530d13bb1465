/**
 * An orphan pairing: the screen belongs to an account and still has nothing to play. Either nobody has published
 * anything for it, or the pairing never gave it the id that a playlist is published for.
 */

export const ORPHAN_PAIRING_THRESHOLD_MS = 60_000;
export const ORPHAN_AUTO_RECOVER_MS = 300_000;

export type OrphanReason = 'missing_tv_id' | 'no_media_timeout';

export interface OrphanPairingFacts {
  authenticated: boolean;
  connected: boolean;
  tvId: string;
  rawMediaCount: number;
  /** How long the screen has been authenticated without media. */
  msWithoutMedia: number;
}

export function detectOrphanPairing(facts: OrphanPairingFacts): OrphanReason | null {
  if (!isWithoutMedia(facts) || facts.msWithoutMedia < ORPHAN_PAIRING_THRESHOLD_MS) return null;
  if (isBlank(facts.tvId)) return 'missing_tv_id';
  return facts.connected ? 'no_media_timeout' : null;
}

export function orphanPairingMessage(reason: OrphanReason | null): string | null {
  switch (reason) {
    case 'missing_tv_id':
      return 'Pareamento incompleto. Recuperando automaticamente...';
    case 'no_media_timeout':
      return 'Nenhuma mídia publicada para esta TV. Publique uma playlist no painel.';
    case null:
      return null;
  }
}

/** Without its id a screen never gets a playlist: only a new pairing helps. */
export function shouldAutoRecoverOrphan(facts: OrphanPairingFacts): boolean {
  return isWithoutMedia(facts) && isBlank(facts.tvId) && facts.msWithoutMedia >= ORPHAN_AUTO_RECOVER_MS;
}

function isWithoutMedia({
  authenticated,
  rawMediaCount,
}: Pick<OrphanPairingFacts, 'authenticated' | 'rawMediaCount'>): boolean {
  return authenticated && rawMediaCount === 0;
}

function isBlank(tvId: string): boolean {
  return tvId.trim() === '';
}
