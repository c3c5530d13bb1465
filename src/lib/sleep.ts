/** Stands still while something lies in front of the player; `services/pause.ts` doesn't. */
export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
