import { device, type KeyValueStore } from '../../platform';
import { LongText } from '../../platform/LongText';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact } from '../persistence/StoredFact';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { isLayoutDocument, type LayoutDocument, normalizeLayoutDocument } from './document/LayoutDocument';

const log = getLogger('layout-page');

/** The designed page as the screen showed it last, for a start without network. */
export class StoredLayout {
  private readonly page: StoredFact<LayoutDocument>;
  /** As far as that is known. */
  private stored: string | undefined;

  constructor(storage: KeyValueStore = device.storage) {
    this.page = new StoredFact(new LongText(ACCOUNT_KEYS.EDITOR_LAYOUT, storage), {
      parse,
      onUnread: (context) => log.warn('Layout guardado ilegível', context),
      onUnwritten: (context) => log.warn('Falha ao guardar layout', context),
    });
  }

  /** Null when none is stored, or none that can be used. Answers when the disk does. Never rejects. */
  async read(): Promise<LayoutDocument | null> {
    const document = await this.page.read();
    this.stored ??= JSON.stringify(document);
    return document;
  }

  /** Null when the screen has no page any more. Costs no write when nothing has changed. Never rejects. */
  async save(document: LayoutDocument | null): Promise<void> {
    const text = JSON.stringify(document);
    if (text === this.stored) return;
    this.stored = text;
    await this.page.set(document);
  }

  /** Also what is still being written: it would come after everything else is gone, and be the next owner's first page. */
  async forget(): Promise<void> {
    this.stored = undefined;
    await this.page.set(null);
  }
}

function parse(text: string): LayoutDocument | null {
  const value = safeJsonParse(text, null);
  return isLayoutDocument(value) ? normalizeLayoutDocument(value) : null;
}

export const storedLayout = new StoredLayout();
