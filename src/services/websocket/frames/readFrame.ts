import { getLogger } from '../../logging/getLogger';
import { parseIncomingFrame } from './incomingFrame';
import type { IncomingMessage } from '../socketTypes';
import { framePreview } from './frameLogging';

const log = getLogger('web-socket');

interface Reader {
  tvId: string;
  /** The server finds that the screen reconnects too fast. */
  onThrottled: (backoffMs: number) => void;
}

/** The message that a text from the server holds; null when there is none in it for this screen. */
export function readFrame(raw: string, { tvId, onThrottled }: Reader): IncomingMessage | null {
  const frame = parseIncomingFrame(raw, tvId);
  switch (frame.kind) {
    case 'ok':
      return frame.message;
    case 'anti_storm':
      log.warn('WebSocket throttled by server (anti-storm)', { ...frame.hint });
      onThrottled(frame.hint.backoffMs);
      return null;
    case 'foreign_tv':
      log.debug('Mensagem filtrada - tvId diferente', { type: frame.messageType });
      return null;
    case 'foreign_order':
      log.debug(frame.text);
      return null;
    case 'invalid_json':
      log.warn('JSON inválido descartado', { preview: framePreview(raw) });
      return null;
    case 'schema_invalid': {
      const preview = framePreview(raw);
      log.warn('Mensagem com estrutura inválida descartada', { issues: frame.issues, preview });
      return null;
    }
  }
}
