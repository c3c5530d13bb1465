import { errorText } from '../../../lib/errorText';
import type { Files } from '../../../platform';

/** Deletes all at once; gives those that the disk has kept. */
export async function deleteFiles(
  files: Files,
  directory: string,
  names: readonly string[],
): Promise<{ file: string; error: string }[]> {
  const kept: { file: string; error: string }[] = [];
  const remove = (file: string) =>
    files
      .delete(directory + file)
      .catch((error: unknown) => void kept.push({ file, error: errorText(error) }));
  await Promise.all(names.map(remove));
  return kept;
}
