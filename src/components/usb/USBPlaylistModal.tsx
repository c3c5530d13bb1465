/*
 * Shows the window in which files of a USB stick are chosen, mounted only while the store says
 * that it is open. The state lives in the USB playlist store: the components read it through
 * selectors, and presses call store actions whose changes come back as new renders. A chosen stick
 * fills the grid, ticks in the grid make the selection, and a selection that isn't empty lets the
 * bar start the playlist. The node of the start button is held above both grid and bar, because
 * the bar renders it and the grid sends the focus to it.
 */
import { memo, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { device } from '../../platform';
import { USB_MAX_MEDIAS } from '../../services/usb/usbServices';
import { USB_REMOVED } from '../../stores/usb/state';
import {
  selectDevices,
  selectError,
  selectIsLoadingDevices,
  selectIsModalVisible,
  selectIsModuleAvailable,
  selectIsScanning,
  selectMedias,
  selectScanProgress,
  selectSelectedDevice,
  selectSelectedMediaIds,
  selectSelectionOrder,
  useUSBPlaylistStore,
} from '../../stores/usbPlaylistStore';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { AdminButton } from '../network/AdminButton';
import { AdminWindow } from '../network/AdminWindow';
import { usePanelKeys } from '../remoteControl/usePanelKeys';
import { USBDeviceSelector } from './USBDeviceSelector';
import { USBLoadingOverlay } from './USBLoadingOverlay';
import { USBMediaGrid } from './USBMediaGrid';
import { USBSelectionBar } from './USBSelectionBar';

/**
 * Reads the store at the moment of the call and subscribes to nothing. The helpers built on it
 * keep one identity for good, so an effect with an empty dependency list can use them.
 */
const actions = () => useUSBPlaylistStore.getState();
const closeModal = () => actions().closeModal();
/**
 * The promise is dropped on purpose: callers don't wait, and the devices and the loading flag are
 * read from the store.
 */
const refresh = () => void actions().refreshDevices();

/** In which somebody with a remote control chooses what plays from a stick. */
export const USBPlaylistModal = memo(function USBPlaylistModal() {
  // Mounting the content only while it is visible means that its key handling, its subscription to
  // the application state and the node of the start button end with each closing and begin anew
  // with each opening.
  return useUSBPlaylistStore(selectIsModalVisible) ? <OpenModal /> : null;
});

function OpenModal() {
  const styles = useFittedStyles(createStyles);
  const isAvailable = useUSBPlaylistStore(selectIsModuleAvailable);
  // Registered here and not in the two contents, so the back key closes the window whether or not
  // USB is available.
  usePanelKeys({ onBack: closeModal, onForgotten: closeModal });
  // The answer to the system's question can get lost on the way back.
  useEffect(() => device.applicationState.subscribe((state) => state === 'active' && refresh()), []);
  return (
    <AdminWindow label="Mídia Local (USB)" entrance="fade" style={styles.backdrop}>
      <View style={styles.box}>{isAvailable ? <Sticks /> : <Unavailable />}</View>
    </AdminWindow>
  );
}

/**
 * Its only control asks for the preferred focus, so that a remote control has something to press
 * at once.
 */
function Unavailable() {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.unavailable}>
      <FittedText style={styles.sign}>📵</FittedText>
      <FittedText role="heading" style={styles.title}>
        USB não disponível
      </FittedText>
      <FittedText style={styles.subtitle}>
        A funcionalidade de mídia USB não está disponível neste dispositivo.
      </FittedText>
      <AdminButton text="Fechar" hasTVPreferredFocus onPress={closeModal} />
    </View>
  );
}

/**
 * Each selector is a subscription of its own, so a change of any of these values renders the
 * header, grid and bar again with matching props.
 */
function Sticks() {
  const styles = useFittedStyles(createStyles);
  const devices = useUSBPlaylistStore(selectDevices);
  const selectedDevice = useUSBPlaylistStore(selectSelectedDevice);
  const isLoadingDevices = useUSBPlaylistStore(selectIsLoadingDevices);
  // These count only together with a selected stick: without one the grid gets NO_FILES and the
  // bar isn't rendered, whatever is still in this list.
  const medias = useUSBPlaylistStore(selectMedias);
  const isScanning = useUSBPlaylistStore(selectIsScanning);
  // May be null while a scan is running. The overlay is shown then too, since undefined isn't
  // 'complete'; the phase 'complete' hides it even if isScanning is still true.
  const scanProgress = useUSBPlaylistStore(selectScanProgress);
  const selectedIds = useUSBPlaylistStore(selectSelectedMediaIds);
  const selectionOrder = useUSBPlaylistStore(selectSelectionOrder);
  // State instead of a ref object: the node exists only after the bar has mounted, and setting it
  // causes the render that hands it to the grid and back to the bar. When the bar goes, React
  // calls the setter with null and the grid loses the target.
  const [startButton, setStartButton] = useState<View | null>(null);
  // Decides two things at once: whether the bar's button may be pressed and whether the grid has
  // an exit to it. With 0 files ticked the exit is null, so the focus isn't led to a resting
  // button.
  const canStart = selectedIds.length > 0;
  // Taken from the store without a subscription. The result of canSelectMore() is therefore only
  // as fresh as the last render, which the subscription to the selected ids brings about after
  // each tick.
  const { canSelectMore, toggleMediaSelection, selectAll, deselectAll, startPlaylist } = actions();

  // The order matters: without any stick there is nothing to select, so that hint comes first.
  // With one stick connected but none chosen the text asks to choose it, and only a chosen stick
  // can be reported as having no media.
  const emptyMessage = () => {
    if (devices.length === 0) return 'Conecte um pendrive USB na TV';
    return selectedDevice ? 'Nenhuma mídia encontrada no USB' : 'Selecione um dispositivo USB acima';
  };
  return (
    <>
      <View style={styles.header}>
        <View>
          <FittedText role="heading" style={styles.title}>
            💾 Mídia Local (USB)
          </FittedText>
          <FittedText style={styles.subtitle}>
            {`Selecione até ${USB_MAX_MEDIAS} mídias para reproduzir`}
          </FittedText>
        </View>
        <FocusableButton
          label="Fechar"
          onPress={closeModal}
          style={styles.close}
          focusedStyle={styles.closeFocused}
        >
          <FittedText style={styles.closeText}>✕</FittedText>
        </FocusableButton>
      </View>
      <ErrorBanner />
      <USBDeviceSelector
        devices={devices}
        selectedDevice={selectedDevice}
        isLoading={isLoadingDevices}
        onSelectDevice={(device) => void actions().selectDevice(device)}
        onRefresh={refresh}
      />
      <USBMediaGrid
        medias={selectedDevice ? medias : NO_FILES}
        selectedIds={selectedIds}
        selectionOrder={selectionOrder}
        isLoading={isScanning || isLoadingDevices}
        canSelectMore={canSelectMore()}
        onToggleSelection={toggleMediaSelection}
        emptyMessage={emptyMessage()}
        exit={canStart ? startButton : null}
      />
      {selectedDevice && medias.length > 0 ? (
        <USBSelectionBar
          selectedCount={selectedIds.length}
          totalCount={medias.length}
          onSelectAll={selectAll}
          onDeselectAll={deselectAll}
          onStartPlaylist={startPlaylist}
          canStart={canStart}
          startButton={startButton}
          startRef={setStartButton}
        />
      ) : null}
      <USBLoadingOverlay
        progress={scanProgress}
        isVisible={isScanning && scanProgress?.phase !== 'complete'}
      />
    </>
  );
}

/**
 * One shared array, because a literal in the JSX would be a new prop value in every render. Typed
 * never[], it fits a list of any element type.
 */
const NO_FILES: never[] = [];

/**
 * Subscribes to the error by itself, so a change of the error alone doesn't render the grid again.
 * The whole banner is a button that clears the error in the store, which in turn removes the
 * banner.
 */
function ErrorBanner() {
  const styles = useFittedStyles(createStyles);
  const error = useUSBPlaylistStore(selectError);
  // USB_REMOVED is kept in the same field as the other errors but gets no banner here.
  if (!error || error === USB_REMOVED) return null;
  return (
    <FocusableButton label={error} onPress={() => actions().clearError()} style={styles.banner}>
      <FittedText style={styles.bannerText}>{`⚠️ ${error}`}</FittedText>
      <FittedText style={styles.bannerHint}>Toque para fechar</FittedText>
    </FocusableButton>
  );
}

/**
 * One sheet for the window, its two contents and the banner. Lengths go through fit, while the
 * size of the box is a share of the screen. A radius of half the width, 40 of 80, makes the close
 * button round.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    backdrop: {
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: ADMIN_COLORS.SCRIM_SOFT,
    },
    box: {
      width: '90%',
      height: '85%',
      borderRadius: fit(32),
      overflow: 'hidden',
      backgroundColor: ADMIN_COLORS.BG_NAVY_1,
    },
    unavailable: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: fit(32) },
    sign: { fontSize: fit(120), lineHeight: fit(150) },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      paddingVertical: fit(16),
      paddingHorizontal: fit(40),
    },
    title: { color: ADMIN_COLORS.TEXT, fontSize: fit(44), lineHeight: fit(56), fontWeight: 'bold' },
    subtitle: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(30), lineHeight: fit(40) },
    close: {
      width: fit(80),
      height: fit(80),
      borderRadius: fit(40),
      backgroundColor: ADMIN_COLORS.SURFACE_NAVY,
    },
    closeFocused: { backgroundColor: ADMIN_COLORS.DANGER },
    closeText: { color: ADMIN_COLORS.TEXT, fontSize: fit(36), lineHeight: fit(48) },
    banner: {
      flexDirection: 'column',
      marginHorizontal: fit(40),
      padding: fit(12),
      backgroundColor: ADMIN_COLORS.TINT_DANGER,
    },
    bannerText: {
      color: ADMIN_COLORS.DANGER_SOFT,
      fontSize: fit(32),
      lineHeight: fit(44),
      fontWeight: 'bold',
    },
    bannerHint: { color: ADMIN_COLORS.GRAY_100, fontSize: fit(24), lineHeight: fit(32) },
  });
}
