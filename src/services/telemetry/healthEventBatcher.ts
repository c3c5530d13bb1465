/** What went wrong on the screen, on its way to the server. This player reports none of it yet. */
export const healthEventBatcher = {
  async initialize(): Promise<void> {},
};
