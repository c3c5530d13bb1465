/** The log, on its way to the server. This player uploads none yet: the log stays on the device. */
export const continuousLogBatcher = {
  async start(): Promise<void> {},
};
