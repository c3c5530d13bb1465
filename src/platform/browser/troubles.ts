/** What the simulator can have happen to the whole page. */
import type { DeviceChannel } from './DeviceChannel';
import type { DeviceFacts } from './protocol';

const BREATH_MS = 1_000;

export function obeySimulator(device: DeviceChannel): void {
  device.events.on('RESTART', () => location.reload());
  device.events.on('FREEZE', ({ ms, times }) => freeze(ms, times));
}

function freeze(ms: number, times: number): void {
  const end = performance.now() + ms;
  while (performance.now() < end);
  if (times > 1) setTimeout(() => freeze(ms, times - 1), BREATH_MS);
}

/** Gives the television a date of its own, which can be set. Its other clocks go on. */
export function setDate(device: DeviceChannel, { dateAheadMs }: DeviceFacts): void {
  let aheadMs = dateAheadMs;
  device.events.on('DATE', (date) => {
    aheadMs = date.aheadMs;
  });
  const machineNow = Date.now;
  Date.now = () => machineNow() + aheadMs;
  globalThis.Date = new Proxy(Date, {
    construct: (target, args, newTarget) =>
      Reflect.construct(target, args.length > 0 ? args : [Date.now()], newTarget) as Date,
  });
}
