/** Another one for each version of a file. Whoever opens it looks at the path alone. */
export const versionedAddress = (file: string, version: string | undefined): string =>
  version === undefined ? file : `${file}?v=${encodeURIComponent(version)}`;
