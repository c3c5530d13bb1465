/** The code that proves that whoever holds the phone also sees the screen. */
import { guardedSync } from '../../lib/guarded';
import { uptimeMs } from '../../lib/Stopwatch';
import { device, type RandomSource } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { CODE_TTL_MS, MAX_CODE_ATTEMPTS } from './uploadLimits';

const log = getLogger('access-code');

/** Without the letters and digits that people take for one another. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
export const CODE_LENGTH = 6;
const GROUP_LENGTH = 3;
const BYTES_PER_DRAW = 12;
/** Bytes from here on would make the first symbols of the alphabet more likely. */
const FAIR_BYTES = 256 - (256 % ALPHABET.length);

/** Times are of the clock that can't be set: the network may correct a television's date while a code is shown. */
export interface AccessCode {
  code: string;
  /** As people read it. */
  display: string;
  expiresAt: number;
}

export type CodeFailure = 'no_active_code' | 'expired' | 'too_many_attempts' | 'wrong_code';

export type CodeCheckResult =
  { valid: true; attemptsLeft: number } | { valid: false; attemptsLeft: number; reason: CodeFailure };

interface HeldCode {
  code: string;
  expiresAt: number;
  attempts: number;
  isConsumed: boolean;
}

const refusal = (reason: CodeFailure, attemptsLeft = 0): CodeCheckResult => ({
  valid: false,
  attemptsLeft,
  reason,
});

export class LocalUploadAccessCode {
  private held: HeldCode | null = null;

  constructor(private readonly random: RandomSource = device.random) {}

  isAvailable(): boolean {
    const isThere = guardedSync(log.warn, 'Gerador seguro ausente', () => this.random.bytes(1).length === 1);
    return isThere ?? false;
  }

  /** Takes the place of the code before. Throws without a secure random source. */
  generate(now = uptimeMs()): AccessCode {
    const code = this.draw();
    const expiresAt = now + CODE_TTL_MS;
    this.held = { code, expiresAt, attempts: 0, isConsumed: false };
    log.info('Código de acesso gerado', { expiresAt, length: CODE_LENGTH });
    return { code, display: this.format(code), expiresAt };
  }

  format(code: string): string {
    if (code.length !== CODE_LENGTH) return code;
    return `${code.slice(0, GROUP_LENGTH)}-${code.slice(GROUP_LENGTH)}`;
  }

  normalize(input: string): string {
    return input.replace(/[\s-]/g, '').toUpperCase();
  }

  /** A right attempt counts as one, too. */
  validate(input: string, now = uptimeMs()): CodeCheckResult {
    const { held } = this;
    if (!held || held.isConsumed) return refusal('no_active_code');
    if (now >= held.expiresAt) {
      log.warn('Tentativa com código expirado');
      this.held = null;
      return refusal('expired');
    }
    if (held.attempts >= MAX_CODE_ATTEMPTS) return refusal('too_many_attempts');
    held.attempts += 1;
    const attemptsLeft = this.getAttemptsLeft();
    if (isSameText(this.normalize(input), held.code)) {
      log.info('Código validado com sucesso');
      return { valid: true, attemptsLeft };
    }
    log.warn('Código incorreto', { attemptsLeft });
    if (attemptsLeft > 0) return refusal('wrong_code', attemptsLeft);
    log.warn('Tentativas esgotadas — sessão invalidada');
    this.held = null;
    return refusal('too_many_attempts');
  }

  consume(): void {
    if (!this.held) return;
    this.held.isConsumed = true;
    log.info('Código consumido (uso único)');
  }

  getAttemptsLeft(): number {
    return this.held ? Math.max(0, MAX_CODE_ATTEMPTS - this.held.attempts) : 0;
  }

  clear(): void {
    if (!this.held) return;
    this.held = null;
    log.info('Código descartado');
  }

  hasActiveCode(now = uptimeMs()): boolean {
    return this.held !== null && !this.held.isConsumed && now < this.held.expiresAt;
  }

  private draw(): string {
    let code = '';
    while (code.length < CODE_LENGTH) {
      const fair = [...this.random.bytes(BYTES_PER_DRAW)].filter((byte) => byte < FAIR_BYTES);
      code += fair.map((byte) => ALPHABET.charAt(byte % ALPHABET.length)).join('');
    }
    return code.slice(0, CODE_LENGTH);
  }
}

/** Takes as long for a nearly right text as for a wrong one. */
export function isSameText(one: string, other: string): boolean {
  if (one.length !== other.length) return false;
  let difference = 0;
  for (let index = 0; index < one.length; index += 1) {
    difference |= one.charCodeAt(index) ^ other.charCodeAt(index);
  }
  return difference === 0;
}

export const localUploadAccessCode = new LocalUploadAccessCode();
