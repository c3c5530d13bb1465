import { StatusBar } from 'react-native';

import { AppErrorBoundary } from '../components/boundaries/AppErrorBoundary';
import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { SplashLoadingScreen } from '../components/SplashLoadingScreen';
import { useTVAppCore } from '../hooks/app/useTVAppCore';
import { NavigationContainer } from './NavigationContainer';

/** The root of the application. */
export function SafeTVApp() {
  return (
    <AppErrorBoundary>
      <StatusBar hidden />
      <TVApp />
    </AppErrorBoundary>
  );
}

function TVApp() {
  const appState = useTVAppCore();
  return appState.loadingState.isLoading ? (
    <ErrorBoundary maxRetries={2}>
      <SplashLoadingScreen loadingState={appState.loadingState} />
    </ErrorBoundary>
  ) : (
    <NavigationContainer appState={appState} />
  );
}
