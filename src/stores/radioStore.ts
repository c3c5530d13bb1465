/** What screens and players observe of the radio. Its services know the store where it lives. */
import type { RadioStore } from '../services/radio/radioStore';

export { useRadioStore } from '../services/radio/radioStore';

export const selectRadioVersion = (state: RadioStore) => state.version;
export const selectRadioConfig = (state: RadioStore) => state.config;
export const selectRadioAudios = (state: RadioStore) => state.audios;
/** Undefined before there is a programme, like the volume. */
export const selectRadioEnabled = (state: RadioStore) => state.config?.enabled;
export const selectRadioVolume = (state: RadioStore) => state.config?.radioVolume;
