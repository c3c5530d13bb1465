import type { Media } from '../../media/Media';

/** Videos play from the device, never from the network. A file that was found there counts before it is noted. */
export function resolveVideoSource(media: Media, verifiedLocalPath: string | null): string | null {
  return media.localPath || verifiedLocalPath || null;
}

/** The video that follows the image on the screen, to be made ready behind it. */
export function resolveNextVideoPreloadSource({
  allowPreload,
  displayed,
  medias,
}: {
  allowPreload: boolean;
  displayed: Media | null;
  medias: readonly Media[];
}): Media | null {
  if (!allowPreload || displayed?.type !== 'image' || medias.length < 2) return null;
  // By its place: the same picture may come twice.
  const at = medias.indexOf(displayed);
  const next = at < 0 ? undefined : medias[(at + 1) % medias.length];
  return next?.type === 'video' && next.localPath ? next : null;
}
