import { AppErrorBoundary } from '../components/boundaries/AppErrorBoundary';
import { SplashLoadingScreen } from '../components/SplashLoadingScreen';
import { useTVAppCore } from '../hooks/app/useTVAppCore';
import { NavigationContainer } from './NavigationContainer';

/** The root of the application. */
export function SafeTVApp() {
  return (
    <AppErrorBoundary>
      <TVApp />
    </AppErrorBoundary>
  );
}

function TVApp() {
  const appState = useTVAppCore();
  return appState.loadingState.isLoading ? (
    <SplashLoadingScreen loadingState={appState.loadingState} />
  ) : (
    <NavigationContainer appState={appState} />
  );
}
