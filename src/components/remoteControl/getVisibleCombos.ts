import type { ComboProgress } from '../../services/remoteControl/comboProgress';

const shareOf = ({ progress, total }: ComboProgress) => progress / total;

/** Those that somebody may be typing, the one that is nearest to its end first. */
export function getVisibleCombos(combos: readonly ComboProgress[]): ComboProgress[] {
  return combos
    .filter(({ progress, total }) => progress > 0 && total > 0)
    .sort((a, b) => shareOf(b) - shareOf(a));
}
