export { WelcomeContainer } from './WelcomeContainer';
/** @public The question without what becomes of the answer, for a preview. */
export { WelcomeScreen } from './WelcomeScreen';
