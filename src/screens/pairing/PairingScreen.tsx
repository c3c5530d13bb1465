/*
 * Turns the pairing state it gets as props into one of two views between a fixed title and a
 * status badge. PairingScreen shows the success view once login, connection and tvState agree, and
 * otherwise leaves the middle to PairingView. That one shows a waiting text to a screen that is
 * logged in, and passes on to CodeStage for one that isn't, where an error goes before a running
 * request and a request before the code. The props also go through a log hook, which remembers its
 * last entry to keep the countdown out of the log. Nothing here touches the store: a retry leaves
 * through the callback in the props.
 */
import { memo, useEffect, useRef } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { CodeExpiryBar } from '../../components/pairing/CodeExpiryBar';
import { CodeGenerationError } from '../../components/pairing/CodeGenerationError';
import { LoadingCodeIndicator } from '../../components/pairing/LoadingCodeIndicator';
import { PairingCard } from '../../components/pairing/PairingCard';
import { PairingCode } from '../../components/pairing/PairingCode';
import { PairingStatusBadge } from '../../components/pairing/PairingStatusBadge';
import { PairingSuccess } from '../../components/pairing/PairingSuccess';
import { COLORS } from '../../constants/colorPalettes';
import type { TvState } from '../../constants/events';
import { UNCROPPED } from '../../constants/picture';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useGlide } from '../../hooks/useGlide';
import { getLogger } from '../../services/logging/getLogger';
import type { PairingCodeMetadata } from '../../services/websocket/pairing/pairingCodeMetadata';

const log = getLogger('pairing-screen');

const SUCCESS_FADE_MS = 320;

export interface PairingScreenProps {
  /**
   * Empty while there is no code; the log then writes VAZIO in its place.
   */
  pairingCode: string;
  pairingCodeMetadata?: PairingCodeMetadata | undefined;
  /**
   * Not enough for the success view: a login can be there before tvState says paired, or outlast
   * the connection.
   */
  authenticated: boolean;
  tvState: TvState;
  userId: string | null;
  connected: boolean;
  /** Only for the log. */
  error: string | null;
  reconnectAttempts: number;
  maxReconnectAttempts?: number | undefined;
  isReconnecting: boolean;
  /** In seconds. */
  nextReconnectIn?: number | undefined;
  /**
   * The view model also sets this during a removal, when isPostUnpair picks the message.
   */
  isGeneratingCode?: boolean;
  /**
   * While this is set it hides the code, even one that is still valid.
   */
  codeGenerationError?: string | null;
  onRetryCodeGeneration: () => void;
  /** Seconds until the code request is given up. */
  codeGenerationTimeout?: number | undefined;
  /** The screen is being taken from its account. */
  isPostUnpair: boolean;
  /**
   * With null the success view shows its own text about waiting for the media list.
   */
  orphanMessage?: string | null;
}

/** What a screen shows until it has something to play. */
export const PairingScreen = memo(function PairingScreen(props: PairingScreenProps) {
  const { authenticated, connected, tvState, userId, orphanMessage = null } = props;
  const styles = useFittedStyles(createStyles);
  // A paired screen that loses its connection falls back to PairingView and reads Reconectando...
  // until it is connected again, though tvState still says paired.
  const isPaired = authenticated && connected && (tvState === 'paired' || tvState === 'playing');
  // Called in both views, as a hook must be. The target is 0 while the pairing view is up, so the
  // success view has somewhere to fade in from.
  const successOpacity = useGlide(isPaired ? 1 : 0, SUCCESS_FADE_MS);
  useStateChangeLog(props);

  return (
    <View style={styles.safeArea}>
      <View style={styles.column}>
        <FittedText role="heading" style={styles.title}>
          Quenvaris TV
        </FittedText>
        {isPaired ? (
          <Animated.View style={[styles.view, { opacity: successOpacity }]}>
            <FittedText style={styles.subtitle}>TV Autenticada</FittedText>
            <View style={styles.stage}>
              <PairingSuccess userId={userId} orphanMessage={orphanMessage} />
            </View>
          </Animated.View>
        ) : (
          <PairingView {...props} />
        )}
        <PairingStatusBadge
          connected={connected}
          authenticated={authenticated}
          isReconnecting={props.isReconnecting}
          nextReconnectIn={props.nextReconnectIn}
          reconnectAttempts={props.reconnectAttempts}
          maxReconnectAttempts={props.maxReconnectAttempts}
        />
      </View>
    </View>
  );
});

/**
 * The box for the expiry bar is rendered even when it is empty. Its fixed height keeps the stage
 * above it the same size when the bar comes or goes, for instance at login.
 */
function PairingView(props: PairingScreenProps) {
  const { authenticated, connected, pairingCodeMetadata: metadata } = props;
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.view}>
      <FittedText style={styles.subtitle}>{subtitle(authenticated, connected)}</FittedText>
      <View style={styles.stage}>
        {authenticated ? (
          <PairingCard color={COLORS.SECONDARY_TEXT}>
            <FittedText style={styles.waiting}>
              {connected
                ? 'Aguardando confirmação de pareamento...'
                : 'Autenticado. Reconectando ao servidor...'}
            </FittedText>
          </PairingCard>
        ) : (
          <CodeStage {...props} />
        )}
      </View>
      <View style={styles.expiry}>
        {!authenticated && metadata && (
          <CodeExpiryBar timeRemaining={metadata.timeRemaining} isExpired={metadata.isExpired} />
        )}
      </View>
    </View>
  );
}

/**
 * The connection matters only after the login; before it the subtitle is the same online and
 * offline, and the badge tells the difference.
 */
function subtitle(authenticated: boolean, connected: boolean): string {
  if (!authenticated) return 'Código de Pareamento';
  return connected ? 'Aguardando confirmação...' : 'Reconectando...';
}

/** The code, or what stands between the screen and its code. */
function CodeStage({
  connected,
  pairingCode,
  pairingCodeMetadata,
  isGeneratingCode = false,
  codeGenerationError = null,
  onRetryCodeGeneration,
  codeGenerationTimeout,
  isPostUnpair,
}: PairingScreenProps) {
  // Must come before the check for a running request. During a retry both are set, and the button
  // has to stay mounted to keep the focus; isRetrying is what makes it rest.
  if (codeGenerationError) {
    return (
      <CodeGenerationError
        error={codeGenerationError}
        onRetry={onRetryCodeGeneration}
        isRetrying={isGeneratingCode}
        isOffline={!connected}
      />
    );
  }
  if (isGeneratingCode) {
    // When isPostUnpair is false the spread adds nothing, so the indicator falls back to its own
    // message instead of getting an undefined one.
    return (
      <LoadingCodeIndicator
        {...(isPostUnpair && { message: 'Removendo TV e preparando novo pareamento...' })}
        timeRemaining={codeGenerationTimeout}
      />
    );
  }
  // A code without metadata counts as valid.
  return <PairingCode code={pairingCode} isExpired={pairingCodeMetadata?.isExpired ?? false} />;
}

/** Tells what changed on the screen, but not each second of the countdown. */
function useStateChangeLog(props: PairingScreenProps): void {
  const { pairingCode, authenticated, connected, error, pairingCodeMetadata } = props;
  // No serialized state equals the empty string, so the first render always writes an entry.
  const lastLogged = useRef('');
  useEffect(() => {
    // Metadata is left out on purpose: it changes with each second. The price is that metadata
    // arriving alone, with the same code, makes no entry.
    const state = JSON.stringify([pairingCode, authenticated, connected, error]);
    // The effect reads the metadata and so runs on each new object. From 100 to 99 seconds the
    // string stays the same and it ends here; a new error changes the string and gets through.
    if (state === lastLogged.current) return;
    lastLogged.current = state;
    log.info('🖥️ PAIRING SCREEN STATE CHANGE', {
      pairingCode: pairingCode || 'VAZIO',
      length: pairingCode.length,
      authenticated,
      connected,
      error: error ?? 'Nenhum erro',
      hasMetadata: pairingCodeMetadata !== undefined,
    });
  }, [pairingCode, authenticated, connected, error, pairingCodeMetadata]);
}

/**
 * Sizes go through fit to suit the screen. PairingScreen and PairingView both call this, so a
 * style changed here can affect either view.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    safeArea: { ...UNCROPPED, alignItems: 'center', justifyContent: 'center' },
    // Upright there is more room than the parts need: they stay together in the middle.
    column: { flex: 1, alignItems: 'center', maxHeight: fit(1120) },
    title: { color: COLORS.TEXT, fontSize: fit(48), lineHeight: fit(60), fontWeight: 'bold' },
    view: { flex: 1, alignItems: 'center' },
    subtitle: { color: COLORS.SECONDARY_TEXT, fontSize: fit(40), lineHeight: fit(52) },
    // Filled from the top, so that what changes below the box doesn't move it.
    stage: { flex: 1, alignItems: 'center', paddingTop: fit(56) },
    waiting: { color: COLORS.TEXT, fontSize: fit(44), lineHeight: fit(58), textAlign: 'center' },
    expiry: { height: fit(200) },
  });
}
