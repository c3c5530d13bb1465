import { getLogger } from '../../logging/getLogger';

const log = getLogger('video-codec-recovery');

export const CODEC_SUSTAINED_FAILURE_THRESHOLD = 2;
export const CODEC_RESTART_THRESHOLD = 3;

/** How the platform's error texts name its hardware decoders. */
const DECODER_MARKERS = [
  'decoder init failed',
  'mediacodec',
  'mediacodecaudiorenderer',
  'mediacodecvideorenderer',
  'c2.android',
  'error_code_decoding_failed',
  'decoderinitializationexception',
];

export interface CodecErrorReport {
  isCodecFailure: boolean;
  consecutiveFailures: number;
  action: 'none' | 'release_retry' | 'restart';
  /** Told once, when a single failure has become a series. */
  sustainedNow: boolean;
}

export function isCodecFailure(text: string | undefined): boolean {
  const lower = text?.toLowerCase() ?? '';
  return DECODER_MARKERS.some((marker) => lower.includes(marker));
}

/** Counts the failures of the device's decoders, whichever video they hit, until one plays to its end. */
export class CodecFailureTracker {
  private failures = 0;

  reportCodecError(text: string | undefined): CodecErrorReport {
    if (!isCodecFailure(text)) {
      return {
        isCodecFailure: false,
        consecutiveFailures: this.failures,
        action: 'none',
        sustainedNow: false,
      };
    }
    this.failures += 1;
    const action = this.failures >= CODEC_RESTART_THRESHOLD ? 'restart' : 'release_retry';
    const sustainedNow = this.failures === CODEC_SUSTAINED_FAILURE_THRESHOLD;
    log.warn('Falha de codec de hardware — recuperação', {
      consecutiveFailures: this.failures,
      action,
      sustainedNow,
    });
    return { isCodecFailure: true, consecutiveFailures: this.failures, action, sustainedNow };
  }

  reportVideoSuccess(): void {
    if (this.failures > 0) {
      log.info('Vídeo reproduzido com sucesso — resetando contador de codec', { previous: this.failures });
    }
    this.failures = 0;
  }
}

/** Outlives every player: replacing one doesn't mend a decoder. */
export const codecFailureTracker = new CodecFailureTracker();
