import { InTurn } from '../../lib/InTurn';
import { device, type KeyValueStore } from '../../platform';
import { LongText } from '../../platform/LongText';
import { isLayoutDocument, type LayoutDocument, normalizeLayoutDocument } from './document/LayoutDocument';

/** The designed page as the screen showed it last, for a start without network. */
export class StoredLayout {
  private readonly text: LongText;
  private readonly turns = new InTurn();
  /** As far as that is known. */
  private stored: string | null | undefined;

  constructor(storage: KeyValueStore = device.storage) {
    this.text = new LongText('@quenvaris:editor_layout', storage);
  }

  /** Null when none is stored, or none that can be used. */
  read(): Promise<LayoutDocument | null> {
    return this.turns.run(async () => {
      const text = await this.text.read();
      const value: unknown = JSON.parse(text ?? 'null');
      this.stored = text;
      return isLayoutDocument(value) ? normalizeLayoutDocument(value) : null;
    });
  }

  /** Null when the screen has no page any more. Costs no write when nothing has changed. */
  save(document: LayoutDocument | null): Promise<void> {
    return this.turns.run(async () => {
      const text = document && JSON.stringify(document);
      if (text === this.stored) return;
      this.stored = undefined;
      await (text === null ? this.text.remove() : this.text.write(text));
      this.stored = text;
    });
  }
}

export const storedLayout = new StoredLayout();
