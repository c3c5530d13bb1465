/** The proof of what was played, on its way to the server. Nothing is played yet, so there is nothing to send. */
export const metricsBatcher = {
  async initialize(): Promise<void> {},
};
