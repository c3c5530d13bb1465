/** The door of the radio: its programme, its files and its record. What plays it lies in rooms of its own. */
import * as v from 'valibot';

import { EVENT } from '../../constants/events';
import { errorText } from '../../lib/errorText';
import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { screen } from '../screen';
import { radioDownloader } from './files/RadioDownloader';
import {
  programmeSchema,
  type RadioAudioEntry,
  type RadioStateReport,
  type RadioTelemetry,
} from './programme';
import { useRadioStore } from './radioStore';
import { radioRecord } from './record/RadioRecord';
import { loadClockOffset } from './radioServerClock';
import { storedSnapshot } from './StoredSnapshot';
import { FirstPicture } from './sync/FirstPicture';
import { missingIds } from './sync/radioSyncDiff';
import { RadioSyncService } from './sync/RadioSyncService';

export type { RadioStateReport } from './programme';

const log = getLogger('radio-service');

let telemetry: RadioTelemetry = radioRecord.tell;

export const radioSyncService = new RadioSyncService({
  store: useRadioStore,
  stored: storedSnapshot(ACCOUNT_KEYS.RADIO_NEXT),
  downloader: radioDownloader,
  onTelemetry: (name, data) => telemetry(name, data),
  getCurrentlyPlaying: () => radioRecord.audioOnAir,
  lineIsFree: new FirstPicture().shown,
  onRecovered: () => sendRadioState(),
});

/** Completes when the programme is in force or waits for files. Never rejects. */
export async function handleRadioConfigUpdate(payload: unknown): Promise<void> {
  try {
    const programme = v.parse(programmeSchema, payload);
    const { version } = programme;
    const { applied, skipped, downloaded, missing } = await radioSyncService.apply(programme);
    log.info('radio_config_update aplicado', {
      version,
      applied,
      skipped,
      downloaded: downloaded.length,
      missing: missing.length,
    });
  } catch (error) {
    log.warn('falha ao aplicar radio_config_update', { error: errorText(error) });
  }
}

export function buildRadioStateReport(): RadioStateReport {
  const { version, audios, index } = useRadioStore.getState();
  return { applied_version: version, missing_audio_ids: missingIds(audios, index) };
}

/** Tells the server which programme is in force, and what is missing of it. */
export function sendRadioState(): void {
  const report = buildRadioStateReport();
  screen.send(EVENT.RADIO_STATE, { ...report, tvId: screen.tvId });
  const { applied_version: version, missing_audio_ids: missing } = report;
  log.info('RADIO_STATE reportado', { version, missing: missing.length });
}

/** Completes when it is known what the run before has left. */
export async function initRadio(): Promise<void> {
  await radioSyncService.load();
  // The disk answers now: counts that it couldn't give would be overwritten.
  await Promise.all([radioRecord.load(), loadClockOffset()]);
  log.info('rádio inicializada', { version: useRadioStore.getState().version });
}

/** At each connection: what is missing may come now, and a report may have been lost with the one before. */
export function resumeRadio(): void {
  radioSyncService.fetchMissing();
  if (screen.canReport) sendRadioState();
}

/** To be called at every change of what is heard: the record measures by it, and old songs go when they have ended. */
export function setCurrentlyPlaying(audioId: string | null): void {
  if (audioId === radioRecord.audioOnAir) return;
  radioRecord.setAudioOnAir(audioId);
  void radioSyncService.flushPendingRemovals();
}

/** Before playing: whether the file is still there, and whole. Else it is fetched again. */
export async function isAudioThere(audio: Pick<RadioAudioEntry, 'id' | 'sizeBytes'>): Promise<boolean> {
  const isLost = await radioDownloader.hasLost(radioSyncService.describe(audio));
  if (isLost) radioSyncService.reportLost(audio.id);
  return !isLost;
}

/** Where all that the radio has to tell goes: the record, unless somebody else is to hear it. */
export function setRadioTelemetry(sink: RadioTelemetry): void {
  telemetry = sink;
}

/** For whatever happens to the radio, by its name. */
export const tellRadio: RadioTelemetry = (name, data) => telemetry(name, data);
