import { useEffect, useState } from 'react';
import { StatusBar, StyleSheet, View } from 'react-native';

import { AppErrorBoundary } from '../components/boundaries/AppErrorBoundary';
import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { SplashLoadingScreen } from '../components/SplashLoadingScreen';
import { HiddenUpdateButton } from '../components/updates/HiddenUpdateButton';
import { useTVAppCore } from '../hooks/app/useTVAppCore';
import { getLogger } from '../services/logging/getLogger';
import { NavigationContainer } from './NavigationContainer';
import { Overlays } from './Overlays';

const log = getLogger('lifecycle');

/** The root of the application. */
export function SafeTVApp() {
  const [hasView, setHasView] = useState(false);
  return (
    <>
      <AppErrorBoundary>
        <StatusBar hidden />
        <TVApp onView={setHasView} />
      </AppErrorBoundary>
      <HiddenUpdateButton />
      <Overlays hasView={hasView} />
    </>
  );
}

/** The first picture gets ready behind the splash, which goes when it can be seen. */
function TVApp({ onView }: { onView: (isSeen: boolean) => void }) {
  const appState = useTVAppCore();
  const { isLoading } = appState.loadingState;
  useEffect(() => {
    onView(!isLoading);
    return () => onView(false);
  }, [isLoading, onView]);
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
