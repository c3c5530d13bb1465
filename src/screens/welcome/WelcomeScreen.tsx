/*
 * Offers local media or an account on two cards and passes the answer to its callbacks; storing it
 * is left to the caller. The local card asks for the first focus. While isBusy is set both cards
 * are disabled, and the account card changes its words when the internet can't be reached.
 */
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { WifiButton } from '../../components/network/WifiButton';
import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { useNetworkStatus } from '../../hooks/app/useNetworkStatus';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useInteractiveUi } from '../../hooks/useInteractiveUi';
import { getLogger } from '../../services/logging/getLogger';
import { CHOICE_UI } from '../../services/remoteControl/interactiveUi';
import { ModeCard } from './ModeCard';

const log = getLogger('welcome-screen');

interface WelcomeScreenProps {
  onChooseLocal: () => void;
  onChooseAccount: () => void;
  /**
   * Set while an answer is being stored; left out, the cards stay enabled.
   */
  isBusy?: boolean;
}

/** Asks what the screen is for. The account can be chosen without the internet too: its code comes with the network. */
export function WelcomeScreen({ onChooseLocal, onChooseAccount, isBusy = false }: WelcomeScreenProps) {
  const styles = useFittedStyles(createStyles);
  // Just a definite false counts as offline. While the state is unknown, null or undefined, the
  // account card keeps its usual words.
  const isOffline = useNetworkStatus().isInternetReachable === false;
  useInteractiveUi(CHOICE_UI);
  // Logs before passing the answer on, so the log names the pressed card even if storing the mode
  // fails. An answer that the container gives after its waiting time doesn't come through here.
  const chooseLocal = () => {
    log.info('Modo escolhido: local (player autônomo)');
    onChooseLocal();
  };
  const chooseAccount = () => {
    log.info('Modo escolhido: conta (pareamento)');
    onChooseAccount();
  };

  return (
    <View style={styles.screen}>
      <FittedText role="heading" style={styles.title}>
        Quenvaris TV
      </FittedText>
      <FittedText style={styles.subtitle}>Como você quer usar este aplicativo?</FittedText>
      <View style={styles.cards}>
        <ModeCard
          title="Reproduzir mídia local"
          subtitle="Grátis, sem conta"
          description="Use vídeos e imagens de um pendrive ou do armazenamento da TV."
          badge="GRÁTIS"
          hasInitialFocus
          disabled={isBusy}
          onPress={chooseLocal}
        />
        <ModeCard
          title="Conectar a uma conta"
          subtitle={isOffline ? 'Conecte a TV à internet' : 'Gerencie pelo painel'}
          description={
            isOffline
              ? 'O código de pareamento aparece assim que houver conexão.'
              : 'Pareie a TV com um código e envie o conteúdo de onde estiver.'
          }
          disabled={isBusy}
          onPress={chooseAccount}
        />
      </View>
      <WifiButton />
      <FittedText style={styles.hint}>
        Você pode trocar de modo depois, nas configurações do aplicativo.
      </FittedText>
    </View>
  );
}

/**
 * The cards wrap: two of fit(580) with a gap of fit(40) need fit(1200) in width, and with less the
 * second drops below the first.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(28),
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    title: { color: PLAYER_COLORS.BRAND, fontSize: fit(80), lineHeight: fit(100), fontWeight: 'bold' },
    subtitle: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(42), lineHeight: fit(56) },
    // Upright they stand one above the other.
    cards: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'stretch',
      justifyContent: 'center',
      gap: fit(40),
      marginVertical: fit(24),
    },
    hint: { color: PLAYER_COLORS.HINT, fontSize: fit(30), lineHeight: fit(42) },
  });
}
