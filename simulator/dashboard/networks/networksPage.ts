/*
 * Shows the simulated Wi-Fi surroundings of the television and lets a form change them. Both
 * halves work on the same surroundings object: describe turns it into texts and select values, and
 * carryOut writes checked orders back. Trouble and permission are plain assignments, while the
 * traits of the television go together through rebuild.
 */
import * as v from 'valibot';

import { ANDROID_VERSIONS, PERMISSIONS, WIFI_TROUBLES } from '../../device/native/Surroundings';
import { definePage } from '../Page';

const yesOrNo = v.picklist(['yes', 'no']);

/** The networks around the television, and what keeps a technician from joining one. */
export const networksPage = definePage({
  title: 'Redes',

  describe({ device: { surroundings } }) {
    const { wifi, trouble, permission, androidVersion, hasWifiControl, hasKeyService } = surroundings;
    // One line for each network, such as "sem nome, -70 dBm, aberta" for an open one with an empty
    // SSID. The network whose SSID equals the joined one also gets "em uso".
    return {
      networks: wifi.networks.map(({ SSID, level, password }) =>
        [
          SSID || 'sem nome',
          `${level} dBm`,
          password === undefined ? 'aberta' : `senha ${password}`,
          ...(SSID === wifi.joined ? ['em uso'] : []),
        ].join(', '),
      ),
      trouble,
      permission,
      android: androidVersion,
      wifiControl: hasWifiControl ? 'yes' : 'no',
      keyService: hasKeyService ? 'yes' : 'no',
    };
  },

  orders: v.variant('order', [
    v.object({ order: v.literal('trouble'), trouble: v.picklist(WIFI_TROUBLES) }),
    v.object({ order: v.literal('permission'), permission: v.picklist(PERMISSIONS) }),
    v.object({
      order: v.literal('television'),
      android: v.picklist(ANDROID_VERSIONS),
      wifiControl: yesOrNo,
      keyService: yesOrNo,
    }),
  ]),

  carryOut({ device: { surroundings } }, order) {
    switch (order.order) {
      case 'trouble':
        surroundings.trouble = order.trouble;
        break;
      case 'permission':
        surroundings.permission = order.permission;
        break;
      case 'television':
        // The three values come from one form and are handed over in one call. The schema admits
        // only "yes" and "no", so whatever isn't "yes" here is a no.
        surroundings.rebuild(order.android, order.wifiControl === 'yes', order.keyService === 'yes');
        break;
    }
    return true;
  },
});
