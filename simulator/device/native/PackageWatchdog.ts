/** Four beats in a row are missing. */
const SILENCE_MS = 90_000;

/** Restarts a player that was in front when it fell silent. Behind something else the system may freeze it. */
export class PackageWatchdog {
  restarts = 0;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly restart: () => void) {}

  beat(isInForeground: boolean): void {
    clearTimeout(this.timer);
    if (!isInForeground) return;
    this.timer = setTimeout(() => {
      this.restarts += 1;
      this.restart();
    }, SILENCE_MS);
  }

  close(): void {
    clearTimeout(this.timer);
  }
}
