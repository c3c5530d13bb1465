import { registerRootComponent } from 'expo';
import { View } from 'react-native';

/** What every bundle for a television holds, whatever it shows. */
registerRootComponent(() => <View />);
