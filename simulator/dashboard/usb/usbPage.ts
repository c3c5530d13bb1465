import * as v from 'valibot';

import { STICK_TROUBLES, STORAGE_PERMISSIONS } from '../../device/native/UsbSticks';
import { definePage } from '../Page';

/** Sticks that somebody puts into the television, and what is wrong with them. */
export const usbPage = definePage({
  title: 'Pendrives',

  describe({ device: { usb } }) {
    const inside = usb.connected();
    return {
      inside: inside.map(({ label, path }) => `${label} em ${path}`),
      waiting: usb.waiting,
      trouble: usb.trouble,
      permission: usb.permission,
    };
  },

  orders: v.variant('order', [
    v.object({ order: v.literal('plug'), stick: v.string(), place: v.picklist(['usual', 'other']) }),
    v.object({ order: v.literal('pull'), stick: v.string() }),
    v.object({ order: v.literal('shake'), stick: v.string() }),
    v.object({ order: v.literal('trouble'), trouble: v.picklist(STICK_TROUBLES) }),
    v.object({ order: v.literal('permission'), permission: v.picklist(STORAGE_PERMISSIONS) }),
  ]),

  carryOut({ device: { usb } }, order) {
    switch (order.order) {
      case 'plug':
        return usb.plug(order.stick, order.place === 'other');
      case 'pull':
        return usb.pull(order.stick);
      case 'shake':
        if (!usb.connected().some(({ label }) => label === order.stick)) return false;
        // Ends early when the simulator does.
        usb.shake(order.stick).catch(() => undefined);
        return true;
      case 'trouble':
        usb.trouble = order.trouble;
        return true;
      case 'permission':
        usb.permission = order.permission;
        return true;
    }
  },
});
