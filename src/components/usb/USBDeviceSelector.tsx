import { memo, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { FocusableView } from '../../platform/views';
import { getLogger } from '../../services/logging/getLogger';
import type { USBDevice } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { FocusList } from '../FocusList';
import { FocusWindow } from '../FocusWindow';
import { AdminButton } from '../network/AdminButton';

const log = getLogger('usb-device-selector');

interface USBDeviceSelectorProps {
  devices: readonly USBDevice[];
  selectedDevice: USBDevice | null;
  onSelectDevice: (device: USBDevice) => void;
  isLoading: boolean;
  onRefresh: () => void;
}

/** Says which stick the dialog shows. Its list covers whatever the selector stands in. */
export const USBDeviceSelector = memo(function USBDeviceSelector({
  devices,
  selectedDevice,
  onSelectDevice,
  isLoading,
  onRefresh,
}: USBDeviceSelectorProps) {
  const styles = useFittedStyles(createStyles);
  const [isOpen, setOpen] = useState(false);
  const hasChoice = devices.length > 1;

  if (isLoading) {
    return (
      <View style={styles.row}>
        <ActivityIndicator color={ADMIN_COLORS.ACCENT_LIGHT} />
        <FittedText style={styles.path}>Buscando dispositivos...</FittedText>
      </View>
    );
  }
  if (devices.length === 0) {
    return (
      <View style={styles.row}>
        <FittedText style={styles.icon}>📵</FittedText>
        <FittedText style={[styles.label, styles.texts]}>Nenhum USB conectado</FittedText>
        <AdminButton text="Atualizar" hasTVPreferredFocus onPress={onRefresh} style={styles.refresh} />
      </View>
    );
  }
  return (
    <>
      <FocusableButton
        label={selectedDevice?.label || 'Selecione um USB'}
        isDisabled={!hasChoice}
        hasTVPreferredFocus={hasChoice && selectedDevice === null}
        onPress={() => setOpen(!isOpen)}
        style={[styles.row, styles.button, !hasChoice && styles.alone]}
      >
        <FittedText style={[styles.icon, styles.circle]}>💾</FittedText>
        <View style={styles.texts}>
          <FittedText numberOfLines={1} style={styles.label}>
            {selectedDevice?.label || 'Selecione um USB'}
          </FittedText>
          {selectedDevice ? (
            <FittedText numberOfLines={1} style={styles.path}>
              {selectedDevice.path}
            </FittedText>
          ) : null}
        </View>
        {hasChoice ? <FittedText style={styles.label}>{isOpen ? '▲' : '▼'}</FittedText> : null}
      </FocusableButton>
      {isOpen && hasChoice ? (
        <DeviceList
          devices={devices}
          selectedPath={selectedDevice?.path}
          onClose={() => setOpen(false)}
          onSelect={(device) => {
            log.info('Device selected', { label: device.label });
            onSelectDevice(device);
            setOpen(false);
          }}
        />
      ) : null}
    </>
  );
});

interface DeviceListProps {
  devices: readonly USBDevice[];
  selectedPath: string | undefined;
  onSelect: (device: USBDevice) => void;
  onClose: () => void;
}

function DeviceList({ devices, selectedPath, onSelect, onClose }: DeviceListProps) {
  const styles = useFittedStyles(createStyles);
  useRemoteKeys({
    keys: ['back'],
    onPress() {
      onClose();
      return true;
    },
  });
  return (
    <FocusWindow aria-label="Selecione o dispositivo USB" style={[StyleSheet.absoluteFill, styles.backdrop]}>
      <FocusableView isFocusable={false} onPress={onClose} style={StyleSheet.absoluteFill} />
      <View style={styles.box}>
        <FittedText role="heading" style={styles.title}>
          Selecione o dispositivo USB
        </FittedText>
        <FocusList style={styles.list} contentContainerStyle={styles.rows}>
          {devices.map((device, index) => {
            const { path, label } = device;
            const isSelected = path === selectedPath;
            return (
              <FocusableButton
                key={path}
                label={label || 'USB'}
                hasTVPreferredFocus={index === 0}
                onPress={() => onSelect(device)}
                style={[styles.row, styles.button, isSelected && styles.selected]}
              >
                <FittedText style={styles.icon}>💾</FittedText>
                <View style={styles.texts}>
                  <FittedText numberOfLines={1} style={styles.label}>
                    {label || 'USB'}
                  </FittedText>
                  <FittedText numberOfLines={1} style={styles.path}>
                    {path}
                  </FittedText>
                </View>
                {isSelected ? <FittedText style={styles.check}>✓</FittedText> : null}
              </FocusableButton>
            );
          })}
        </FocusList>
      </View>
    </FocusWindow>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: fit(24),
      minHeight: fit(100),
      marginHorizontal: fit(40),
      paddingVertical: fit(8),
      paddingHorizontal: fit(24),
    },
    button: { backgroundColor: ADMIN_COLORS.BG_NAVY_2, outlineColor: ADMIN_COLORS.ACCENT_LIGHT },
    alone: { opacity: 0.8 },
    selected: { backgroundColor: ADMIN_COLORS.SURFACE_SUCCESS },
    icon: { fontSize: fit(36), lineHeight: fit(48) },
    circle: {
      width: fit(72),
      lineHeight: fit(72),
      borderRadius: fit(36),
      textAlign: 'center',
      backgroundColor: ADMIN_COLORS.SURFACE_NAVY,
    },
    texts: { flex: 1 },
    label: { color: ADMIN_COLORS.TEXT, fontSize: fit(34), lineHeight: fit(44), fontWeight: 'bold' },
    path: { color: ADMIN_COLORS.GRAY_200, fontSize: fit(26), lineHeight: fit(34) },
    check: { color: ADMIN_COLORS.SUCCESS, fontSize: fit(44), lineHeight: fit(56), fontWeight: 'bold' },
    refresh: { minHeight: fit(72) },
    backdrop: {
      zIndex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: 'rgba(0, 0, 0, 0.7)',
    },
    box: {
      width: '90%',
      maxWidth: fit(1160),
      maxHeight: '70%',
      gap: fit(24),
      paddingVertical: fit(32),
      borderRadius: fit(28),
      backgroundColor: ADMIN_COLORS.BG_DEEP,
    },
    title: {
      paddingHorizontal: fit(40),
      color: ADMIN_COLORS.TEXT,
      fontSize: fit(40),
      lineHeight: fit(52),
      fontWeight: 'bold',
    },
    list: { maxHeight: fit(600) },
    rows: { gap: fit(20), paddingVertical: fit(20) },
  });
}
