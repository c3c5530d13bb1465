declare module 'react-native-background-timer' {
  const BackgroundTimer: {
    setTimeout(callback: () => void, timeout: number): number;
    clearTimeout(timeoutId: number): void;
    setInterval(callback: () => void, timeout: number): number;
    clearInterval(intervalId: number): void;
  };
  export default BackgroundTimer;
}
