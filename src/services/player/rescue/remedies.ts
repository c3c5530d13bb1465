/** What is done about a film that stands still, in the order of what it costs the people who watch. */
export type Remedy = 'load_again' | 'new_player' | SpiralRestart | 'skip';

/** The logic restarts: a new player didn't move either, or one film after the other was given up. */
type SpiralRestart = 'codec_death_spiral' | 'decoder_death_spiral';

/** What every film gets before it is given up, one after the other. */
const FIRST_REMEDIES = ['load_again', 'new_player'] as const;
/** With the last of them the film is given up. */
export const MAX_RECOVERY_ATTEMPTS = FIRST_REMEDIES.length + 1;
/** A film that got further than this has a decoder that works. */
const PLAYED_SEC = 1;
/** Films that nothing has helped, one after the other: then it isn't the films. */
const LOST_IN_A_ROW = 3;

export interface Case {
  /** How many remedies this film has had since it last got past the place where it stands. */
  recoveryAttempts: number;
  /** Where it stands, in seconds. */
  position: number;
  /** Everything has been tried before, at another showing. */
  isLost: boolean;
  /** The films before this one that were given up, and none has played to its end since. */
  lostBefore: number;
}

export function remedyForStillFilm({ recoveryAttempts, position, isLost, lostBefore }: Case): Remedy {
  if (isLost) return 'skip';
  const remedy = FIRST_REMEDIES[recoveryAttempts];
  if (remedy) return remedy;
  if (position < PLAYED_SEC) return 'codec_death_spiral';
  return lostBefore + 1 >= LOST_IN_A_ROW ? 'decoder_death_spiral' : 'skip';
}
