import { registerRootComponent } from 'expo';
import { StyleSheet, View } from 'react-native';

import { ImageView } from '../src/platform/views/ImageView';

/** The least that the toolkit needs to show a picture. */
registerRootComponent(() => (
  <View style={styles.screen}>
    <ImageView source={globalThis.shownPicture} fit="contain" style={StyleSheet.absoluteFill} />
  </View>
));

declare global {
  var shownPicture: string;
}

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: 'black' } });
