/*
 * Shows the welcome question, stores the answer as the app's mode, and answers by itself when
 * nobody does. Cards and timeout both go through choose, which disables the cards while the mode
 * is being stored.
 */
import { useState } from 'react';

import { useWhenLeftAlone } from '../../hooks/useWhenLeftAlone';
import { errorText } from '../../lib/errorText';
import { getLogger } from '../../services/logging/getLogger';
import { type AppMode, selectSetMode, useLocalModeStore } from '../../stores/localModeStore';
import { WelcomeScreen } from './WelcomeScreen';

const log = getLogger('welcome-container');

/** A television that nobody answers plays on as before, or shows the code by which it can be reached from afar. */
const PATIENCE_MS = 5 * 60_000;

export function WelcomeContainer() {
  const setMode = useLocalModeStore(selectSetMode);
  const modeBefore = useLocalModeStore((state) => state.modeBefore);
  const [isBusy, setBusy] = useState(false);
  const choose = async (mode: AppMode) => {
    if (isBusy) return;
    setBusy(true);
    try {
      await setMode(mode);
    } catch (error) {
      log.error('Falha ao definir modo', { mode, error: errorText(error) });
    } finally {
      // Runs after a failure too, so the cards work again and somebody can retry.
      setBusy(false);
    }
  };
  // Without an earlier mode, on a new television for instance, the account is chosen.
  useWhenLeftAlone(PATIENCE_MS, () => void choose(modeBefore ?? 'account'));
  return (
    <WelcomeScreen
      isBusy={isBusy}
      onChooseLocal={() => void choose('local')}
      onChooseAccount={() => void choose('account')}
    />
  );
}
