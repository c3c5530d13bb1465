import { mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';

import { chromium, type Browser, type Page } from 'playwright-core';

import { startSimulator, type Simulator } from '../simulator/server';

const PAGE_FOLDER = path.resolve('dist/web');
const CHROMIUM = String(process.env['CHROMIUM'] ?? '/usr/bin/chromium');

/** A television that plays in a real browser, on a disk of its own, beside a service of its own. */
export class Television {
  private constructor(
    readonly folder: string,
    readonly simulator: Simulator,
    private readonly browser: Browser,
    private page: Page,
  ) {}

  static async start(): Promise<Television> {
    const folder = await mkdtemp(path.join(os.tmpdir(), 'television-'));
    const simulator = await startSimulator({ port: 0, folder, pageFolder: PAGE_FOLDER });
    const browser = await chromium.launch({ executablePath: CHROMIUM });
    const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
    await page.goto(simulator.address);
    return new Television(folder, simulator, browser, page);
  }

  get service() {
    return this.simulator.standIn;
  }

  /** Waits until an image or a film fills the screen. */
  async plays(): Promise<void> {
    await this.page.waitForFunction(
      () =>
        [...document.querySelectorAll('img, video, canvas')].some((each) => {
          const isLoaded = each instanceof HTMLImageElement ? each.naturalWidth > 0 : true;
          const { width, height } = each.getBoundingClientRect();
          return isLoaded && width >= innerWidth && height >= innerHeight && each.checkVisibility();
        }),
      undefined,
      { timeout: 30_000 },
    );
  }

  /** The code that the screen shows, read as a person reads it. */
  async pairingCode(): Promise<string> {
    const box = this.page.getByLabel(/^Código de pareamento: /).first();
    await box.waitFor({ timeout: 30_000 });
    return (await box.getAttribute('aria-label'))?.replace(/\D/g, '') ?? '';
  }

  /** The page goes without a word, as a process does when the power goes, and starts again. */
  async losePower(meanwhile: () => Promise<void> = async () => undefined): Promise<void> {
    const { page } = this;
    await page.close({ runBeforeUnload: false });
    await meanwhile();
    this.page = await this.browser.newPage({ viewport: { width: 1280, height: 720 } });
    await this.page.goto(this.simulator.address);
  }

  async stop(): Promise<void> {
    await this.browser.close();
    await this.simulator.close();
    await rm(this.folder, { recursive: true, force: true });
  }
}
