/*
 * Lays its children over the whole parent once the USB store is initialized and the module is
 * available. Without the module the fallback is shown instead. A crash among the children empties
 * the layer through the boundary and is then reported to the store with giveUp.
 */
import { memo, type ReactNode, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';

import { getLogger } from '../../services/logging/getLogger';
import { selectIsModuleAvailable, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { USBErrorBoundary } from './USBErrorBoundary';

const log = getLogger('usb-feature-wrapper');

interface USBFeatureWrapperProps {
  children: ReactNode;
  /** Shown where there are no sticks. */
  fallback?: ReactNode;
}

/** Keeps whatever is wrong with sticks away from the rest of the screen. After a crash there are none until the next start. */
export const USBFeatureWrapper = memo(function USBFeatureWrapper({
  children,
  fallback = null,
}: USBFeatureWrapperProps) {
  const isInitialized = useUSBPlaylistStore((state) => state.isInitialized);
  const isAvailable = useUSBPlaylistStore(selectIsModuleAvailable);
  useEffect(() => {
    if (!isInitialized) return;
    log.info(
      isAvailable
        ? 'USB module available - enabling USB features'
        : 'USB module not available - USB features will be disabled',
    );
  }, [isInitialized, isAvailable]);

  // Has to come before the check for the module: otherwise the fallback could flash up while the
  // store is still starting.
  if (!isInitialized) return null;
  if (!isAvailable) return fallback;
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]}>
      <USBErrorBoundary
        onError={(error) => {
          log.error('USB feature crashed - disabling USB features', { error: error.message });
          useUSBPlaylistStore.getState().giveUp();
        }}
      >
        {children}
      </USBErrorBoundary>
    </View>
  );
});

/**
 * The layer covers everything but takes no touches itself; only its children do.
 */
const styles = StyleSheet.create({ layer: { pointerEvents: 'box-none' } });
