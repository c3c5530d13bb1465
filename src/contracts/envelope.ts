import { boolean, nullish, text, withDefault } from './json';

/** The fields around most answers of the service. */
export const envelope = () => ({
  message: nullish(text()),
  success: withDefault(boolean(), true),
});
