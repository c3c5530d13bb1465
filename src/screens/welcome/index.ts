export { WelcomeContainer } from './WelcomeContainer';
export { WelcomeScreen } from './WelcomeScreen';
