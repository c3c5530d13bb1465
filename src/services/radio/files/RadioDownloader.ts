import { getApiConfig } from '../../../constants/apiConfig';
import { guarded, guardedSync } from '../../../lib/guarded';
import { device, type Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { refusePage } from '../../mediaCache/download/refusePage';
import { Transfers } from '../../mediaCache/download/Transfers';
import { type Screen, screen } from '../../screen';
import type { RadioAudioEntry } from '../programme';
import { beginningName, finishedName, isBeginningOf, isPlainFileName, orphanFiles } from './fileNames';
import { checkIntegrity, decideResume, resumeHonored } from './radioDownloadIntegrity';
import { withRetry } from './withRetry';

const log = getLogger('radio-downloader');

export const RADIO_DOWNLOAD_MAX_ATTEMPTS = 3;

type Audio = Pick<RadioAudioEntry, 'id' | 'url' | 'sizeBytes' | 'checksum'>;

interface DownloadOptions {
  /** Of the programme: without a checksum, a beginning of another one may be of another sound. */
  version?: string;
  signal?: AbortSignal;
}

/** The radio's directory, with one file for each audio. */
export class RadioDownloader {
  /** Ends in "/". */
  readonly directory: string;
  private readonly transfers: Transfers;
  private isTidy = false;

  constructor(
    private readonly files: Files = device.files,
    private readonly owner: Pick<Screen, 'token'> = screen,
  ) {
    this.directory = `${files.documentDirectory ?? files.cacheDirectory ?? ''}radio-audios/`;
    this.transfers = new Transfers(files);
  }

  radioLocalPath(id: string): string {
    return this.directory + finishedName(id);
  }

  /** Rejects with the failure of the last attempt. The former file stays until the new one takes its place. */
  async download(
    audio: Audio,
    { version = '', signal = new AbortController().signal }: DownloadOptions = {},
  ): Promise<{ path: string }> {
    if (!isPlainFileName(audio.id)) throw new Error('radio audio com id inválido');
    if (!audio.url && !this.owner.token) throw new Error('radio audio sem URL');
    await this.prepareDirectory();
    // Of another content: a song that changes before it has come would fill the disk with them.
    await guarded(log.debug, 'começos antigos não removidos', () =>
      this.deleteNames((name) => isBeginningOf(name, audio.id) && name !== beginningName(audio)),
    );
    const path = await withRetry(
      async (attempt) => {
        const target = await this.downloadOnce(audio, { attempt, version, signal });
        log.info('áudio baixado', { audioId: audio.id, attempt });
        return target;
      },
      RADIO_DOWNLOAD_MAX_ATTEMPTS,
      signal,
    );
    return { path };
  }

  /** Whether the file is gone, or not whole after a power cut. A disk that doesn't answer says nothing about it. */
  async hasLost({ id, sizeBytes }: Pick<Audio, 'id' | 'sizeBytes'>): Promise<boolean> {
    const size = await guarded(log.warn, 'arquivo da rádio não verificado', () =>
      this.sizeOf(this.radioLocalPath(id)),
    );
    return size !== undefined && !checkIntegrity({ size, expected: sizeBytes ?? 0 }).ok;
  }

  async remove(id: string): Promise<void> {
    if (!isPlainFileName(id)) return;
    await this.files.delete(this.radioLocalPath(id));
    await guarded(log.debug, 'começo não removido', () => this.deleteBeginnings(id));
    log.info('áudio removido', { audioId: id });
  }

  /** Gives the ids whose files are gone. To be called while nothing is fetched. */
  async pruneOrphans(keep: Iterable<string>): Promise<string[]> {
    await this.transfers.dropParts();
    const orphans = orphanFiles(await this.names(), keep);
    for (const id of orphans) await guarded(log.debug, 'órfão não removido', () => this.remove(id));
    if (orphans.length > 0) log.info('órfãos removidos', { count: orphans.length });
    return orphans;
  }

  /** Everything. To be called when nothing is on its way any more. */
  async removeAll(): Promise<void> {
    await this.transfers.ended();
    await this.files.delete(this.directory);
  }

  private async downloadOnce(
    audio: Audio,
    { attempt, version, signal }: Required<DownloadOptions> & { attempt: number },
  ): Promise<string> {
    const { url, headers } = this.addressOf(audio);
    const expected = audio.sizeBytes ?? 0;
    const name = beginningName(audio);
    const part = name === null ? undefined : this.directory + name;
    const bytesOnDisk = part === undefined ? 0 : await this.sizeOf(part);
    const decision = decideResume({ bytesOnDisk, expected, attempt });
    if (part !== undefined && decision.action === 'restart') await this.files.delete(part);

    const target = this.radioLocalPath(audio.id);
    const { status, size } = await this.transfers.fetch({
      url,
      headers,
      target,
      version: audio.checksum || version,
      signal,
      ...(part !== undefined && { part }),
      check: async (file) => {
        await refusePage(file, this.files);
        const verdict = checkIntegrity({ size: file.size, expected });
        if (!verdict.ok) throw new Error(`download truncado (${file.size}/${expected} bytes)`);
      },
    });
    if (size !== null) return target;
    if (part !== undefined) await this.files.delete(part);
    const isRefusal = decision.action === 'resume' && !resumeHonored(status);
    throw new Error(
      isRefusal
        ? `retomada recusada (status ${status})`
        : `download status ${status} (${describeAddress(url)})`,
    );
  }

  /** Anew at each attempt: the token may have been renewed. */
  private addressOf({ id, url }: Audio): { url: string; headers: Record<string, string> } {
    const { token } = this.owner;
    const own =
      token &&
      guardedSync(log.debug, 'falha ao resolver URL via API; usando payload', () => ({
        url: `${getApiConfig().apiBaseUrl}/api/radio/audios/${encodeURIComponent(id)}/file`,
        headers: { Authorization: `Bearer ${token}` },
      }));
    if (own) return own;
    if (!url) throw new Error('download sem URL (payload sem url e sem token da TV)');
    return { url, headers: {} };
  }

  /** What an earlier run of the player was fetching when it ended is of no use to this one. */
  private async prepareDirectory(): Promise<void> {
    await this.files.makeDirectory(this.directory);
    if (this.isTidy) return;
    this.isTidy = true;
    await this.deleteNames((name) => name.endsWith('.tmp') && !this.transfers.owns(name));
  }

  private deleteBeginnings(id: string): Promise<void> {
    return this.deleteNames((name) => isBeginningOf(name, id));
  }

  private async deleteNames(isUseless: (name: string) => boolean): Promise<void> {
    for (const name of (await this.names()).filter(isUseless)) await this.files.delete(this.directory + name);
  }

  /** None while there is no directory. */
  private async names(): Promise<string[]> {
    return (await this.files.info(this.directory)).exists ? this.files.list(this.directory) : [];
  }

  private async sizeOf(path: string): Promise<number> {
    const info = await this.files.info(path);
    return info.exists ? info.size : 0;
  }
}

/** Enough to find the refused request in a log, and nothing that would let anybody repeat it. */
function describeAddress(address: string): string {
  const url = guardedSync(log.debug, 'endereço inválido', () => new URL(address));
  if (!url) return 'host=? key=? sign=none';
  const { host, pathname, searchParams } = url;
  const sign = searchParams.has('X-Amz-Algorithm')
    ? 'sigv4'
    : searchParams.has('AWSAccessKeyId')
      ? 'sigv2'
      : 'none';
  return `host=${host} key=${pathname.slice(-42)} sign=${sign}`;
}

export const radioDownloader = new RadioDownloader();
