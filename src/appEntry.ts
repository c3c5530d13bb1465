import { registerRootComponent } from 'expo';

import { SafeTVApp } from './screens/SafeTVApp';

registerRootComponent(SafeTVApp);
