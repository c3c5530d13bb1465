import { StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import type { UpdateStatus } from '../../services/updates/updateStatus';
import { FittedText } from '../FittedText';
import { formatUpdateDate } from './formatUpdateDate';
import { ENVIRONMENT_COLORS, getEnvironment, TV_COLORS } from './updateHeaderTheme';

interface UpdateStatusBadgeProps {
  title: string;
  message: string;
  status: UpdateStatus;
  /** Also says where this screen gets its updates from. */
  showDebugInfo: boolean;
}

export function UpdateStatusBadge({ title, message, status, showDebugInfo }: UpdateStatusBadgeProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <>
      <View style={styles.row}>
        <FittedText role="heading" style={styles.title}>
          {title}
        </FittedText>
        <EnvironmentBadge />
      </View>
      <FittedText style={styles.message}>{message}</FittedText>
      <View style={styles.row}>
        {detailsOf(status, showDebugInfo).map((detail) => (
          <FittedText key={detail} style={styles.detail}>
            {detail}
          </FittedText>
        ))}
      </View>
    </>
  );
}

function EnvironmentBadge() {
  const styles = useFittedStyles(createStyles);
  const environment = getEnvironment();
  return (
    <FittedText style={[styles.environment, { backgroundColor: ENVIRONMENT_COLORS[environment] }]}>
      {environment === 'development' ? 'DEV' : 'PROD'}
    </FittedText>
  );
}

function detailsOf(status: UpdateStatus, showDebugInfo: boolean): string[] {
  const { currentVersion, availableVersion, channel, runtimeVersion } = status;
  const updatedAt = formatUpdateDate(status.currentUpdateCreatedAt);
  const publishedAt = formatUpdateDate(status.updateCreatedAt);
  return [
    `Versão: ${currentVersion}${availableVersion ? ` → ${availableVersion.slice(0, 8)}...` : ''}`,
    ...(updatedAt ? [`Atualizado em: ${updatedAt}`] : []),
    ...(publishedAt ? [`Publicado em: ${publishedAt}`] : []),
    ...(showDebugInfo
      ? [`Canal OTA: ${channel ?? 'desconhecido'}`, `Runtime: ${runtimeVersion ?? 'desconhecido'}`]
      : []),
  ];
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: fit(32) },
    title: { color: TV_COLORS.TITLE_TEXT, fontSize: fit(42), lineHeight: fit(54), fontWeight: 'bold' },
    message: { color: TV_COLORS.MESSAGE_TEXT, fontSize: fit(34), lineHeight: fit(46) },
    detail: { color: TV_COLORS.VERSION_TEXT, fontSize: fit(28), lineHeight: fit(40) },
    environment: {
      paddingHorizontal: fit(16),
      borderRadius: fit(10),
      overflow: 'hidden',
      color: TV_COLORS.WHITE,
      fontSize: fit(26),
      lineHeight: fit(38),
      fontWeight: 'bold',
    },
  });
}
