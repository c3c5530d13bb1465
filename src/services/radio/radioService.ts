import { getLogger } from '../logging/getLogger';

const log = getLogger('radio-service');

export interface RadioStateReport {
  /** The version of the configuration in force. */
  applied_version: number | null;
  /** Sounds of that configuration whose files aren't on the disk. */
  missing_audio_ids: string[];
}

/** This player has no radio yet: it keeps no configuration, and its reports say so. */
export async function handleRadioConfigUpdate(_payload: unknown): Promise<void> {
  log.info('Configuração de rádio recebida, mas não aplicada por esta versão');
}

export async function buildRadioStateReport(): Promise<RadioStateReport> {
  return { applied_version: null, missing_audio_ids: [] };
}
