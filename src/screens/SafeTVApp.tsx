import { StatusBar } from 'react-native';

import { AppErrorBoundary } from '../components/boundaries/AppErrorBoundary';
import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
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
    </>
  );
}

function TVApp() {
  const appState = useTVAppCore();
  return appState.loadingState.isLoading ? (
    <ErrorBoundary
      maxRetries={2}
      onError={(error) => log.error('Splash screen error', { error: error.message })}
    >
      <SplashLoadingScreen loadingState={appState.loadingState} />
    </ErrorBoundary>
  ) : (
    <NavigationContainer appState={appState} />
  );
}
