import { memo } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { getDashboardHost, getSignupUrl } from '../../constants/apiConfig';
import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { usePulse } from '../../hooks/usePulse';
import { FittedText } from '../FittedText';
import { PairingCard } from './PairingCard';

const CODE_LENGTH = 6;

interface PairingCodeProps {
  code: string;
  isExpired: boolean;
}

/** The code, and where to type it. */
export const PairingCode = memo(function PairingCode({ code, isExpired }: PairingCodeProps) {
  const { styles, codeSize } = useFittedStyles(createStyles);
  const isReady = code.length === CODE_LENGTH;
  const isPulsing = isReady && !isExpired;
  const scale = usePulse({ min: 0.99, max: 1.01, duration: 1600, enabled: isPulsing });

  return (
    <View style={styles.block}>
      {/* As a texture, so that a weak television needn't draw such large letters anew for each frame. */}
      <Animated.View renderToHardwareTextureAndroid={isPulsing} style={{ transform: [{ scale }] }}>
        <PairingCard
          accessible
          role="group"
          aria-label={
            isReady ? `Código de pareamento: ${[...code].join(' ')}` : 'Aguardando código de pareamento'
          }
          color={COLORS.PRIMARY}
        >
          <FittedText
            numberOfLines={1}
            style={[
              styles.code,
              !isPulsing && styles.useless,
              // Older servers issue longer codes.
              code.length > CODE_LENGTH && { fontSize: (codeSize * CODE_LENGTH) / code.length },
            ]}
          >
            {code || '------'}
          </FittedText>
        </PairingCard>
      </Animated.View>
      <View style={styles.instructions}>
        {isReady ? (
          <>
            <FittedText style={styles.instruction}>
              {'Digite este código em '}
              <FittedText style={styles.address}>{unbroken(getDashboardHost())}</FittedText>
            </FittedText>
            <FittedText style={styles.hint}>
              {`Ainda não tem conta? Crie uma gratuita em ${unbroken(getSignupUrl().replace(/^\w+:\/\//, ''))}`}
            </FittedText>
          </>
        ) : (
          <FittedText style={styles.instruction}>Aguardando código de pareamento...</FittedText>
        )}
      </View>
    </View>
  );
});

/** Keeps an address on one line, or it is typed wrong: an invisible word joiner forbids the break after a hyphen. */
function unbroken(address: string): string {
  return address.replaceAll('-', '-\u2060');
}

function createStyles(fit: Fit) {
  const codeSize = fit(240);
  return {
    codeSize,
    styles: StyleSheet.create({
      block: { alignItems: 'center', gap: fit(40) },
      code: {
        color: COLORS.TEXT,
        fontFamily: 'monospace',
        fontSize: codeSize,
        fontWeight: 'bold',
        lineHeight: fit(280),
      },
      useless: { color: COLORS.SECONDARY_TEXT },
      instructions: { alignItems: 'center', gap: fit(12) },
      instruction: { color: COLORS.TEXT, fontSize: fit(52), lineHeight: fit(68), textAlign: 'center' },
      address: { fontWeight: 'bold' },
      hint: { color: COLORS.SECONDARY_TEXT, fontSize: fit(38), lineHeight: fit(50), textAlign: 'center' },
    }),
  };
}
