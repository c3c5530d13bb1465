import { devicePage } from './device/devicePage';
import { homePage } from './home/homePage';
import { networksPage } from './networks/networksPage';
import type { Page } from './Page';
import { phonePage } from './phone/phonePage';
import { radioPage } from './radio/radioPage';
import { screenPage } from './screen/screenPage';
import { shopPage } from './shop/shopPage';
import { updatesPage } from './updates/updatesPage';
import { usbPage } from './usb/usbPage';

/** By the name of their folder, in the order of the navigation. The first one is the dashboard's own. */
export const PAGES = new Map<string, Page>([
  ['home', homePage],
  ['screen', screenPage],
  ['radio', radioPage],
  ['shop', shopPage],
  ['usb', usbPage],
  ['updates', updatesPage],
  ['device', devicePage],
  ['networks', networksPage],
  ['phone', phonePage],
]);

export const pathOf = (name: string): string => (name === 'home' ? '/dashboard' : `/dashboard/${name}`);
