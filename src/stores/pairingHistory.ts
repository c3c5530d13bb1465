/** What the central store knows of an earlier pairing. */
export interface PairingHistorySnapshot {
  authenticated: boolean;
  userId: string | null;
  token: string | null;
}

/** Whether the screen belongs to an account, or did. */
export function hasPairingHistory(snapshot: PairingHistorySnapshot | null | undefined): boolean {
  if (!snapshot) return false;
  const { authenticated, userId, token } = snapshot;
  return authenticated || Boolean(userId?.trim()) || Boolean(token?.trim());
}
