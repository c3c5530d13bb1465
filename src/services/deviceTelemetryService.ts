/** The device's vital signs, for the server. This player takes no readings yet: starting it does nothing. */
export const deviceTelemetryService = {
  async start(): Promise<void> {},
};
