import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { InTurn } from '../../lib/InTurn';
import { httpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService } from '../mediaCacheService';
import { type Screen, screen } from '../screen';
import {
  extractImageUrls,
  isLayoutDocument,
  isLayoutSchema,
  type LayoutDocument,
  normalizeLayoutDocument,
} from './document/LayoutDocument';
import { StoredLayout } from './StoredLayout';

const log = getLogger('layout-page');

const RETRY = { baseMs: 3_000, maxMs: 30_000 };

/** A document, null when the server has none, or why there is nothing to show. */
export type FoundLayout = LayoutDocument | null | 'loading' | 'failed';

interface Sources {
  server: Pick<typeof httpService, 'getEditorLayout'>;
  stored: Pick<StoredLayout, 'read' | 'save'>;
  pictures: Pick<typeof mediaCacheService, 'prefetchImages'>;
  owner: Pick<Screen, 'isAuthenticated'>;
}

/** Finds the designed page for as long as somebody shows it: the stored one at once, then what the server has. */
export class LayoutSearch {
  private readonly sources: Sources;
  private found: FoundLayout | undefined;
  private failures = 0;
  // Attempts overlap, and an old answer can come after a newer one.
  private begunAttempts = 0;
  private newestAnswered = 0;
  private lacksPictures = false;
  private readonly pictureTurns = new InTurn();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private hasEnded = false;

  constructor(
    private readonly tvId: string,
    private readonly onFound: (found: FoundLayout) => void,
    sources: Partial<Sources> = {},
  ) {
    this.sources = {
      server: httpService,
      stored: new StoredLayout(),
      pictures: mediaCacheService,
      owner: screen,
      ...sources,
    };
    void this.showStored();
    void this.refresh();
  }

  /** Never rejects. What fails is tried again by itself. */
  async refresh(): Promise<void> {
    const attempt = ++this.begunAttempts;
    try {
      const document = toDocument(await this.sources.server.getEditorLayout(this.tvId));
      if (this.isOutdated(attempt)) return;
      this.newestAnswered = attempt;
      this.failures = 0;
      clearTimeout(this.timer);
      this.show(document);
      await guarded(log.warn, 'Falha ao guardar layout', () => this.sources.stored.save(document));
    } catch (error) {
      if (this.isOutdated(attempt)) return;
      log.warn('Falha ao buscar layout', { error: errorText(error), failures: this.failures });
      this.failures += 1;
      clearTimeout(this.timer);
      const wait = computeBackoffDelay({ attempt: this.failures, ...RETRY });
      this.timer = setTimeout(() => void this.refresh(), wait);
      if (!isDocument(this.found)) this.tell('failed');
    }
  }

  end(): void {
    this.hasEnded = true;
    clearTimeout(this.timer);
  }

  private async showStored(): Promise<void> {
    const document = await guarded(log.warn, 'Layout guardado ilegível', () => this.sources.stored.read());
    if (this.hasEnded || this.newestAnswered > 0) return;
    if (document) this.show(document);
    else if (this.found === undefined) this.tell('loading');
  }

  /** A screen that was removed meanwhile wants nothing of its old owner's. */
  private isOutdated(attempt: number): boolean {
    return this.hasEnded || attempt < this.newestAnswered || !this.sources.owner.isAuthenticated;
  }

  private show(document: LayoutDocument | null): void {
    const isUnchanged = JSON.stringify(document) === JSON.stringify(this.found);
    if (!isUnchanged) this.tell(document);
    if (document && (!isUnchanged || this.lacksPictures)) void this.keepPictures();
  }

  /** All of them, also those of the other orientation: the cache keeps what the newest page names. */
  private keepPictures(): Promise<void> {
    const page = this.found;
    this.lacksPictures = false;
    return this.pictureTurns.run(async () => {
      // On a bad line, prices change more often than pictures come.
      if (this.hasEnded || page !== this.found || !isDocument(page)) return;
      const { variants } = page;
      const urls = [...extractImageUrls(variants.landscape), ...extractImageUrls(variants.portrait)];
      if (urls.length === 0) return;
      this.lacksPictures = (await this.sources.pictures.prefetchImages(urls)) < new Set(urls).size;
    });
  }

  private tell(found: FoundLayout): void {
    this.found = found;
    this.onFound(found);
  }
}

const isDocument = (found: FoundLayout | undefined): found is LayoutDocument =>
  typeof found === 'object' && found !== null;

/** Anything that is no layout at all isn't our server's answer, and must not take the page off the screen. */
function toDocument(answer: unknown): LayoutDocument | null {
  if (answer === null) return null;
  if (!isLayoutDocument(answer) && !isLayoutSchema(answer)) throw new Error('A resposta não é um layout');
  return normalizeLayoutDocument(answer);
}
