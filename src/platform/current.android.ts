export { androidDevice as current } from './android';
