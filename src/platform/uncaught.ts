/** Lets a listener's failure reach the global error handler without keeping the other listeners from hearing. */
export function uncaught(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
