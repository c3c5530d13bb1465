/** What stands after the last "/". */
export const basename = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
