/** The drawing library for browsers can also draw into a text; its twin for televisions, whose types we use, can't. */
declare module 'react-native-web' {
  export { Dimensions } from 'react-native';
  export const StyleSheet: { getSheet(): { textContent: string } };
}
