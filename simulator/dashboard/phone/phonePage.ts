import * as v from 'valibot';

import { UPLOAD_TROUBLES } from '../../device/native/UploadServer';
import { definePage } from '../Page';

/** A phone on the shop's network, and what keeps it from sending its pictures. */
export const phonePage = definePage({
  title: 'Celular',

  describe: ({ device: { uploads } }) => ({ address: uploads.address, trouble: uploads.trouble }),

  orders: v.object({ order: v.literal('trouble'), trouble: v.picklist(UPLOAD_TROUBLES) }),

  carryOut({ device: { uploads, television } }, { trouble }) {
    const changesPackage = [uploads.trouble, trouble].includes('no server');
    uploads.trouble = trouble;
    if (changesPackage) television.restart();
    return true;
  },
});
