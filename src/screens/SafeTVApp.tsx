import { StatusBar, StyleSheet, View } from 'react-native';

import { AppErrorBoundary } from '../components/boundaries/AppErrorBoundary';
import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { AdminOverlays } from '../components/remoteControl/AdminOverlays';
import { SplashLoadingScreen } from '../components/SplashLoadingScreen';
import { HiddenUpdateButton } from '../components/updates/HiddenUpdateButton';
import { useTVAppCore } from '../hooks/app/useTVAppCore';
import { getLogger } from '../services/logging/getLogger';
import { NavigationContainer } from './NavigationContainer';

const log = getLogger('lifecycle');

/** The root of the application. */
export function SafeTVApp() {
  return (
    <>
      <AppErrorBoundary>
        <StatusBar hidden />
        <TVApp />
      </AppErrorBoundary>
      <HiddenUpdateButton />
      <AdminOverlays />
    </>
  );
}

/** The first picture gets ready behind the splash, which goes when it can be seen. */
function TVApp() {
  const appState = useTVAppCore();
  const { isLoading } = appState.loadingState;
  return (
    <>
      {!isLoading || appState.currentMedia ? <NavigationContainer appState={appState} /> : null}
      {isLoading ? (
        <View style={[StyleSheet.absoluteFill, styles.splash]}>
          <ErrorBoundary
            maxRetries={2}
            onError={(error) => log.error('Splash screen error', { error: error.message })}
          >
            <SplashLoadingScreen loadingState={appState.loadingState} />
          </ErrorBoundary>
        </View>
      ) : null}
    </>
  );
}

// A browser draws nothing that is wholly covered, and the first picture has to be there when the splash goes.
const styles = StyleSheet.create({ splash: { opacity: 0.999 } });
