export { browserDevice as current } from './browser';
