/** The request was answered, and not with a success. */
export class HttpError extends Error {
  override readonly name = 'HttpError';

  constructor(
    readonly status: number,
    statusText: string,
    readonly body: string,
    /** Our server has answered, and not a portal or a firewall in its place. */
    readonly isFromApi = true,
  ) {
    super(`HTTP ${status} ${statusText} - ${body}`);
  }
}

/** Whether the server has refused the screen's token. */
export function isRefusal(error: unknown): boolean {
  return error instanceof HttpError && error.isFromApi && (error.status === 401 || error.status === 403);
}
