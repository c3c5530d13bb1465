import * as v from 'valibot';

import type { Notes } from '../ScreenMemory';
import { GOODS, type Good } from './goods';
import { PAGE_NAMES, PAGES, type PageName } from './pages';

const KEY = 'shop';
const MADE_AT = '2026-01-05T12:00:00.000Z';

const StateSchema = v.object({
  /** Of the goods whose price the owner has changed. */
  prices: v.record(v.string(), v.number()),
  page: v.nullable(v.picklist(PAGE_NAMES)),
  changedAt: v.string(),
});

/** `terse`: without whatever the contract lets an answer leave out. `silent`: and 204 where there is nothing to say. */
export const WORDINGS = ['full', 'terse', 'silent'] as const;

/** What the owner shows on all screens beside their playlists: prices, and a designed page. */
export class Shop {
  wording: (typeof WORDINGS)[number] = 'full';
  private state: v.InferOutput<typeof StateSchema>;

  constructor(
    private readonly notes: Notes,
    private readonly now: () => number,
  ) {
    const text = notes.get(KEY);
    this.state =
      text === undefined
        ? { prices: {}, page: 'board', changedAt: MADE_AT }
        : v.parse(StateSchema, JSON.parse(text));
  }

  get goods(): readonly Good[] {
    return GOODS.map((good) => ({ ...good, price: this.state.prices[good.id] ?? good.price }));
  }

  setPrice(id: string, price: number): void {
    this.change({ prices: { ...this.state.prices, [id]: price } });
  }

  /** Null: the screens have none. */
  choosePage(page: PageName | null): void {
    this.change({ page });
  }

  priceTable(tvId: string) {
    const { changedAt } = this.state;
    const itemsOf = (section: string) =>
      this.goods
        .filter((good) => good.section === section)
        .map(({ id, name, price }, order) => ({
          id,
          name,
          price,
          ...(this.wording === 'full' && { unit: 'kg', isActive: true }),
          order,
          createdAt: MADE_AT,
          updatedAt: changedAt,
        }));
    const sections = [...new Set(GOODS.map(({ section }) => section))];
    return {
      priceTableId: 'pt_amostra',
      tvId,
      sections: Object.fromEntries(sections.map((section) => [section, itemsOf(section)])),
      createdAt: MADE_AT,
      updatedAt: changedAt,
    };
  }

  /** Null: an answer without content. */
  layout(tvId: string) {
    const { page, changedAt } = this.state;
    const schemaData = page && PAGES[page](this.goods);
    if (this.wording === 'full') return { tvId, activePresetId: null, schemaData, updatedAt: changedAt };
    if (schemaData) return { tvId, schemaData };
    return this.wording === 'terse' ? { tvId } : null;
  }

  private change(change: Partial<typeof this.state>): void {
    this.state = { ...this.state, ...change, changedAt: new Date(this.now()).toISOString() };
    this.notes.set(KEY, JSON.stringify(this.state));
  }
}
