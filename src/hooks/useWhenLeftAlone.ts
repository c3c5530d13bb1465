import { useEffect, useRef } from 'react';

import { device } from '../platform';
import { selectIsVisible, useNetworkSettingsStore } from '../stores/networkSettingsStore';
import { selectIsModalVisible, useUSBPlaylistStore } from '../stores/usbPlaylistStore';
import { useEventCallback } from './useEventCallback';
import { useRemoteKeys } from './useRemoteKeys';

/** Calls back once nobody has been there for this long: no key, no open panel, none of the system's own screens. */
export function useWhenLeftAlone(ms: number, onLeftAlone: () => void, isActive = true): void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Panels keep the keys to themselves, and close when they are forgotten.
  const isNetworkOpen = useNetworkSettingsStore(selectIsVisible);
  const isStickOpen = useUSBPlaylistStore(selectIsModalVisible);
  const isWaiting = isActive && !isNetworkOpen && !isStickOpen;
  const handleLeftAlone = useEventCallback(onLeftAlone);
  const restart = useEventCallback(() => {
    clearTimeout(timer.current);
    if (isWaiting) timer.current = setTimeout(handleLeftAlone, ms);
  });
  const onPress = () => {
    restart();
    return false;
  };
  useRemoteKeys({ onPress }, isActive);
  // What has fallen due behind the system's screens would come at the moment of the return.
  useEffect(() => device.applicationState.subscribe(restart), [restart]);
  useEffect(() => {
    restart();
    return () => clearTimeout(timer.current);
  }, [restart, isWaiting, ms]);
}
