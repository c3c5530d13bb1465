/*
 * Registers the opening screen as the root component of the app.
 */
import { registerRootComponent } from 'expo';

import { Opening } from './screens/Opening';

registerRootComponent(Opening);
