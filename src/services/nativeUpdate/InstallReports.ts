import { EVENT } from '../../constants/events';
import { getLogger } from '../logging/getLogger';
import { screen, type Screen } from '../screen';
import type { NativeUpdatePayload } from './payload';

const log = getLogger('native-update');

/** An update has few phases: whatever is older says nothing new. */
const MOST_HELD = 20;

export const NATIVE_UPDATE_REPORT_PHASES = ['downloading', 'installing', 'installed', 'failed'] as const;

interface Report {
  phase: (typeof NATIVE_UPDATE_REPORT_PHASES)[number];
  version: string;
  versionCode: number;
  detail?: string;
}

/** Tells the server how an update goes, and keeps what it couldn't tell until the server knows the screen again. */
export class InstallReports {
  private held: { report: Report; at: string }[] = [];

  constructor(private readonly owner: Pick<Screen, 'send' | 'canReport'> = screen) {}

  get isAllTold(): boolean {
    return this.held.length === 0;
  }

  reportNativeUpdateStatus(
    phase: Report['phase'],
    payload: Pick<NativeUpdatePayload, 'version' | 'versionCode'> | null,
    detail?: string,
  ): void {
    const { version, versionCode } = payload ?? { version: 'unknown', versionCode: -1 };
    const report: Report = { phase, version, versionCode, ...(detail && { detail }) };
    log.info('native_update_status', report);
    this.held = [...this.held, { report, at: new Date().toISOString() }].slice(-MOST_HELD);
    this.flush();
  }

  flush(): void {
    if (!this.owner.canReport) return;
    this.held = this.held.filter(
      ({ report, at }) => !this.owner.send(EVENT.NATIVE_UPDATE_STATUS, report, at),
    );
  }
}
