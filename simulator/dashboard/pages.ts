import { homePage } from './home/homePage';
import type { Page } from './Page';
import { updatesPage } from './updates/updatesPage';

/** By the name of their folder, in the order of the navigation. The first one is the dashboard's own. */
export const PAGES = new Map<string, Page>([
  ['home', homePage],
  ['updates', updatesPage],
]);

export const pathOf = (name: string): string => (name === 'home' ? '/dashboard' : `/dashboard/${name}`);
