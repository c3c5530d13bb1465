import { mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';

import { chromium, type Browser, type Page } from 'playwright-core';

import { startSimulator, type Simulator } from '../simulator/server';
import { Recording } from './Recording';
import { SoundRecording } from './SoundRecording';

const PAGE_FOLDER = path.resolve(String(process.env['PAGE_FOLDER'] ?? 'dist/web'));
const VIEWPORT = { width: 1280, height: 720 };

/** A television that plays in a real browser, on a disk of its own, beside a service of its own. */
export class Television {
  private constructor(
    readonly folder: string,
    readonly simulator: Simulator,
    private readonly browser: Browser,
    private page: Page,
  ) {}

  /**
   * With a clock of its own, the page's timers can run ahead of the films: see `wait`. Its owner has chosen an account,
   * unless it is new.
   */
  static async start({ hasOwnClock = false, isNew = false } = {}): Promise<Television> {
    const folder = await mkdtemp(path.join(os.tmpdir(), 'television-'));
    const simulator = await startSimulator({ port: 0, folder, pageFolder: PAGE_FOLDER });
    const browser = await chromium.launch({
      executablePath: String(process.env['CHROMIUM'] ?? '/usr/bin/chromium'),
    });
    const page = await browser.newPage({ viewport: VIEWPORT });
    if (hasOwnClock) await page.clock.install();
    await page.goto(simulator.playerAddress);
    const tv = new Television(folder, simulator, browser, page);
    await tv.shows('Como você quer usar este aplicativo?');
    if (!isNew) {
      await tv.press('ArrowRight');
      await tv.press('Enter');
    }
    return tv;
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

  /** Waits until this text stands somewhere on the screen. */
  async shows(text: string): Promise<void> {
    await this.page.getByText(text).first().waitFor({ timeout: 30_000 });
  }

  /** The code that the screen shows, read as a person reads it. */
  async pairingCode(): Promise<string> {
    const box = this.page.getByLabel(/^Código de pareamento: /).first();
    await box.waitFor({ timeout: 30_000 });
    return (await box.getAttribute('aria-label'))?.replace(/\D/g, '') ?? '';
  }

  /** A phone in the same network, which has opened the address that the screen shows. */
  async openPhone(): Promise<Page> {
    const address = await this.page.getByText(/^127\.0\.0\.1:\d+$/).textContent({ timeout: 30_000 });
    const phone = await this.browser.newPage({ viewport: { width: 390, height: 844 } });
    await phone.goto(`http://${address}`);
    return phone;
  }

  /** The whole window that a developer sees, with the television in it. */
  async openWindow(): Promise<Page> {
    await this.page.goto(this.simulator.address);
    return this.page;
  }

  /** What this label says of the element that has it. */
  async reads(label: RegExp): Promise<string> {
    return (await this.page.getByLabel(label).first().textContent({ timeout: 30_000 })) ?? '';
  }

  /** The page goes without a word, as a process does when the power goes, and starts again. */
  async losePower(meanwhile: () => Promise<void> = async () => undefined): Promise<void> {
    await this.page.close({ runBeforeUnload: false });
    await meanwhile();
    this.page = await this.browser.newPage({ viewport: VIEWPORT });
    await this.page.goto(this.simulator.playerAddress);
  }

  /** The same, recorded from the first moment on. A page of the caller's own can take the player's place. */
  async restartRecorded(html?: string): Promise<{ recording: Recording; startedAt: number }> {
    const { playerAddress: address } = this.simulator;
    await this.page.close({ runBeforeUnload: false });
    this.page = await this.browser.newPage({ viewport: VIEWPORT });
    // Recordings end where the browser changes from one site to another.
    await this.page.goto(new URL('favicon.ico', address).href);
    // Its frames count too, and a television is black before it starts.
    await this.page.evaluate(async () => {
      document.documentElement.replaceChildren();
      document.documentElement.style.background = '#000';
      // The first frame has been asked for when the second one begins.
      for (let frame = 1; frame <= 2; frame++) await new Promise(requestAnimationFrame);
    });
    const recording = await this.record();
    if (html !== undefined) {
      await this.page.route(address, (route) => route.fulfill({ contentType: 'text/html', body: html }));
    }
    await this.page.goto(address, { waitUntil: 'commit' });
    return { recording, startedAt: await this.page.evaluate(() => performance.timeOrigin) };
  }

  /** The logic starts anew, as after an update. */
  async reload(): Promise<void> {
    await this.page.reload({ waitUntil: 'commit' });
  }

  /** From now on, everything that can be seen on the screen. */
  record(): Promise<Recording> {
    return Recording.start(this.browser, this.page);
  }

  /** From now on, everything that can be heard. */
  recordSound(): Promise<SoundRecording> {
    return SoundRecording.start(this.page);
  }

  /** Lets time pass on the page's own clock, at once. Films stand still meanwhile. */
  wait(seconds: number): Promise<void> {
    return this.page.clock.runFor(seconds * 1000);
  }

  /** On the keyboard, which is the remote control. Gives what has the focus then. */
  async press(key: string): Promise<string | null> {
    await this.page.keyboard.press(key);
    return this.page.locator(':focus').getAttribute('aria-label');
  }

  /** Into the next field that gets the focus. */
  async type(text: string): Promise<void> {
    await this.page.locator('input:focus').waitFor();
    await this.page.keyboard.type(text);
  }

  /** The element that plays the films, to look at it or to make it misbehave. */
  film<T>(act: (video: HTMLVideoElement, text: string) => T, text = ''): Promise<T> {
    return this.page.locator('video').evaluate(act, text);
  }

  async stop(): Promise<void> {
    await this.browser.close();
    await this.simulator.close();
    await rm(this.folder, { recursive: true, force: true });
  }
}
