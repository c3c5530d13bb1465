/** New packages of the whole application, announced by the server. */
import { NativeUpdate } from './nativeUpdate/NativeUpdate';

export { useNativeUpdateStore, type NativeUpdateStatus } from './nativeUpdate/nativeUpdateStatus';

const nativeUpdate = new NativeUpdate();

export const { handleOffer: handleNativeUpdate, resume: resumePendingNativeUpdate } = nativeUpdate;
