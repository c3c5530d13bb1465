import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { InTurn } from '../../lib/InTurn';
import { keepTrying } from '../../lib/keepTrying';
import { isRecord } from '../../lib/records';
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
import { storedLayout, type StoredLayout } from './StoredLayout';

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
  // Questions overlap, and an old answer can come after a newer one.
  private begunQuestions = 0;
  private newestAnswered = 0;
  private lacksPictures = false;
  private readonly pictureTurns = new InTurn();
  private hasEnded = false;

  constructor(
    private readonly tvId: string,
    private readonly onFound: (found: FoundLayout) => void,
    sources: Partial<Sources> = {},
  ) {
    this.sources = {
      server: httpService,
      stored: storedLayout,
      pictures: mediaCacheService,
      owner: screen,
      ...sources,
    };
    void this.showStored();
    void this.refresh();
  }

  /** Never rejects. What fails is tried again by itself, until somebody asks anew. */
  async refresh(): Promise<void> {
    const question = ++this.begunQuestions;
    const isOver = () => this.isOutdated(question) || question < this.begunQuestions;
    await keepTrying((attempt) => (attempt > 1 && isOver()) || this.ask(question), RETRY);
  }

  end(): void {
    this.hasEnded = true;
  }

  /** False when the server is to be asked again. */
  private async ask(question: number): Promise<boolean> {
    try {
      const document = toDocument(await this.sources.server.getEditorLayout(this.tvId));
      if (this.isOutdated(question)) return true;
      this.newestAnswered = question;
      this.show(document);
      await guarded(log.warn, 'Falha ao guardar layout', () => this.sources.stored.save(document));
      return true;
    } catch (error) {
      if (this.isOutdated(question)) return true;
      log.warn('Falha ao buscar layout', { error: errorText(error) });
      if (!isDocument(this.found)) this.tell('failed');
      return false;
    }
  }

  private async showStored(): Promise<void> {
    const document = await guarded(log.warn, 'Layout guardado ilegível', () => this.sources.stored.read());
    if (this.hasEnded || this.newestAnswered > 0) return;
    if (document) this.show(document);
    else if (this.found === undefined) this.tell('loading');
  }

  /** A screen that was removed meanwhile wants nothing of its old owner's. */
  private isOutdated(question: number): boolean {
    return this.hasEnded || question < this.newestAnswered || !this.sources.owner.isAuthenticated;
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
  // The owner has cleared the page.
  const isEmpty = isRecord(answer) && Object.keys(answer).length === 0;
  if (answer === null || isEmpty) return null;
  if (!isLayoutDocument(answer) && !isLayoutSchema(answer)) throw new Error('A resposta não é um layout');
  return normalizeLayoutDocument(answer);
}
