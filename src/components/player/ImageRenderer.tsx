import { StyleSheet, View } from 'react-native';

import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { ImageView } from '../../platform/views';
import { getDeviceCapability } from '../../services/device/deviceCapability';
import { getLogger } from '../../services/logging/getLogger';

const log = getLogger('image-renderer');

export interface Picture {
  mediaId: string;
  /** A file on the device. */
  source: string;
  /** Another one for a file that has taken the place of the one that was seen. */
  version: string;
  /** Others can replace the file, and nobody tells of it. */
  isReplaceable?: boolean;
  title?: string | undefined;
}

interface ImageRendererProps {
  /** What is to be seen; null while a video is. */
  wanted: Picture | null;
  /** What was seen last. It stays until something else can be seen in its place: no black frame between two items. */
  seen: Picture | null;
  fadeInMs?: number;
  onSeen: (picture: Picture) => void;
  onError: (picture: Picture) => void;
}

export const isSamePicture = (a: Picture | null, b: Picture | null) =>
  a?.mediaId === b?.mediaId && a?.source === b?.source && a?.version === b?.version;

/** The images of a playlist, drawn over its video player. */
export function ImageRenderer({ wanted, seen, fadeInMs = 0, onSeen, onError }: ImageRendererProps) {
  const pictures = isSamePicture(wanted, seen) ? [wanted] : [seen, wanted];
  return pictures.map((picture) =>
    picture ? (
      <View
        key={`${picture.mediaId} ${picture.source} ${picture.version}`}
        style={[
          StyleSheet.absoluteFill,
          styles.layer,
          !isSamePicture(picture, seen) && styles.loading,
          wanted === null && styles.leaving,
        ]}
      >
        <ImageView
          source={picture.source}
          version={picture.version}
          fit="contain"
          recyclingKey={picture.mediaId}
          cachePolicy={picture.isReplaceable ? 'none' : getDeviceCapability().imageCachePolicy}
          fadeInMs={fadeInMs}
          onLoad={() => onSeen(picture)}
          onError={(error) => {
            log.error('Image load error', { error: error.message, title: picture.title });
            onError(picture);
          }}
          style={styles.picture}
        />
      </View>
    ) : null,
  );
}

const styles = StyleSheet.create({
  layer: { zIndex: 3, backgroundColor: PLAYER_COLORS.BACKDROP },
  // Decoded all the same, and then there at once.
  loading: { opacity: 0 },
  // A browser draws nothing that is wholly covered, and the film behind has to be there when the picture goes.
  leaving: { opacity: 0.999 },
  picture: { width: '100%', height: '100%' },
});
