import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';

import { useLatest } from '../../hooks/useLatest';
import { VideoView } from '../../platform/views';
import type { Rescue } from '../../services/player/rescue/FilmRescue';
import type { Showing } from '../../services/player/Showing';
import {
  type VideoInputs,
  VideoPlayback,
  type VideoSurroundings,
} from '../../services/player/video/VideoPlayback';
import { type Sound, soundMix } from '../../services/sound/SoundMix';

interface VideoPlayerSectionProps {
  showing: Showing;
  rescue: Rescue;
  inputs: VideoInputs;
  surroundings: VideoSurroundings;
  /** The playlist's unless given. The first one stays. */
  sound?: Sound;
}

/** The video player of a playlist: one for all its videos, for as long as it is mounted. */
export function VideoPlayerSection({
  showing,
  rescue,
  inputs,
  surroundings,
  sound = soundMix.soundOf('playlist'),
}: VideoPlayerSectionProps) {
  const latest = useLatest(surroundings);
  const [playback] = useState(
    () =>
      new VideoPlayback(
        showing,
        rescue,
        {
          onPicture: () => latest.current.onPicture(),
          onPositionAdvance: () => latest.current.onPositionAdvance(),
          onDecoderReleased: () => latest.current.onDecoderReleased(),
        },
        { sound },
      ),
  );
  // Not in the layout phase: its parent begins the new showing there, after its children.
  useEffect(() => playback.update(inputs));
  useEffect(() => () => playback.dispose(), [playback]);
  return <VideoView player={playback.player} style={[StyleSheet.absoluteFill, styles.video]} />;
}

const styles = StyleSheet.create({ video: { zIndex: 2 } });
