import { getLogger } from './logging/getLogger';

const log = getLogger('native-update');

/** New packages are announced by the server; this player doesn't install them yet. */
export async function handleNativeUpdate(_payload: unknown): Promise<void> {
  log.info('Atualização nativa anunciada, mas não instalada por esta versão');
}
