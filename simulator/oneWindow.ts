import { readFileSync } from 'node:fs';

import { fileResponse } from './service/fileResponse';

const ELSEWHERE = '/elsewhere.html';

/** There is one television on a disk. The window that is opened last takes it over, and the one before leaves. */
export const takeOverScript = `<script>
navigator.locks
  .request('television', { steal: true }, () => new Promise(() => undefined))
  .catch(() => location.replace('${ELSEWHERE}'));
</script>`;

/** What the window shows that has lost the television; null for every other request. */
export function answerElsewhere(request: Request): Response | null {
  if (new URL(request.url).pathname !== ELSEWHERE) return null;
  return fileResponse(ELSEWHERE, readFileSync(new URL(`.${ELSEWHERE}`, import.meta.url)), request);
}
