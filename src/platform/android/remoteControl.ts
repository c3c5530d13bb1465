import { BackHandler, TVEventHandler } from 'react-native';

import type { RemoteControl } from '../application';

/** Android's mark for a key that has gone down. */
const DOWN = 0;

export const androidRemoteControl: RemoteControl = {
  subscribe(listener) {
    const keys = TVEventHandler.addListener(({ eventType, eventKeyAction }) => {
      // A held key is told of twice: while it is held, and when it is let go.
      if (eventKeyAction !== DOWN) listener(eventType);
    });
    // The toolkit tells of Back in a way of its own, and takes the answer for whether the player stays.
    const back = BackHandler.addEventListener('hardwareBackPress', () => {
      listener('back');
      return true;
    });
    return () => {
      keys?.remove();
      back.remove();
    };
  },
};
