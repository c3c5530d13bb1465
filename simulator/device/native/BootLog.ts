/*
 * Keeps unread boots as lines of JSON in one entry and the number of all boots in another.
 * Clearing drops the lines but leaves the count.
 */
import type { EntryFolder } from '../EntryFolder';

const BEACONS = 'boot-beacons';
const TOTAL = 'total-boots';

/** Remembers the television's starts until the player has read them. */
export class BootLog {
  constructor(private readonly system: EntryFolder) {}

  record(androidApiLevel: number): void {
    const beacon = { reason: 'boot', wall_clock_ms: Date.now(), uptime_ms: 0, android_sdk: androidApiLevel };
    // Splitting an empty text gives one empty line, which would otherwise end up among the
    // beacons.
    const unread = (this.system.get(BEACONS) ?? '').split('\n').filter((line) => line !== '');
    this.system.setMany([
      [BEACONS, [...unread, JSON.stringify(beacon)].join('\n')],
      [TOTAL, String(this.total() + 1)],
    ]);
  }

  pending(): { beacons: string; totalBoots: number } {
    const lines = (this.system.get(BEACONS) ?? '').split('\n').filter((line) => line !== '');
    // Joins the lines with commas into the text of a JSON array; without beacons it is '[]'.
    return { beacons: `[${lines.join()}]`, totalBoots: this.total() };
  }

  clear(): boolean {
    this.system.removeMany([BEACONS]);
    return true;
  }

  private total(): number {
    return Number(this.system.get(TOTAL) ?? 0);
  }
}
