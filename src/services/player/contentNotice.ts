let shown = 0;

/** Called by each notice that stands where a playlist, a page or prices would be. Returns its end. */
export function showContentNotice(): () => void {
  shown += 1;
  return () => {
    shown -= 1;
  };
}

/** People read why there is nothing to see, whatever the screen was told to play. */
export const isContentMissing = (): boolean => shown > 0;
