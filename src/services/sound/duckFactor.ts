const LEVELS_DB: Readonly<Record<string, number>> = { soft: -6, medium: -12, strong: -18 };
const REFERENCE_LUFS = -14;
const LARGEST_CORRECTION_DB = 6;

/** The gain of a video's sound while the radio plays: under a loud track it is lowered further than under a quiet one. */
export function duckFactor(intensity: string, enabled: boolean, loudnessLufs: number | null): number {
  if (!enabled) return 1;
  const base = LEVELS_DB[intensity] ?? -12;
  const correction =
    loudnessLufs !== null && Number.isFinite(loudnessLufs) ? REFERENCE_LUFS - loudnessLufs : 0;
  const limited = Math.min(Math.max(correction, -LARGEST_CORRECTION_DB), LARGEST_CORRECTION_DB);
  return 10 ** ((base + limited) / 20);
}
