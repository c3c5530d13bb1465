import type { PairingRoad } from './conditions';
import type { Message } from './Message';
import type { Screen, TokenBundle } from './Screens';

/** What the server says on the socket when the code was typed; the poll finds the result in any case. */
export function pairingMessage(road: PairingRoad, tokens: TokenBundle): Message | null {
  const { accessToken, expiresIn, ...rest } = tokens;
  switch (road) {
    case 'tv_code_authenticate':
      return { type: road, data: { success: true, ...tokens, screenLocked: false } };
    case 'tv_pairing_token':
      return { type: road, data: { ...rest, accessToken, expires_in: expiresIn } };
    case 'tv_paired':
      return { type: road, data: { success: true, ...rest, token: accessToken } };
    case 'confirmation':
      return {
        type: 'pairing_confirmation_request',
        data: { pairingId: pairingId(tokens), tvId: tokens.tvId },
      };
    case 'polling':
      return null;
  }
}

/** The service greets a screen that comes with a login, without giving it another. */
export function reconnection({ tvId, pairing, isLocked }: Screen, accessToken: string): Message {
  const login = { accessToken, refreshToken: null, expiresAt: null, userId: pairing?.userId, tvId };
  return {
    type: 'tv_code_authenticate',
    data: { success: true, ...login, isReconnection: true, screenLocked: isLocked },
  };
}

/** Follows the screen's confirmation. */
export function pairingTokens({ accessToken, ...rest }: TokenBundle): Message {
  return {
    type: 'pairing_process_complete',
    data: { ...rest, pairingId: pairingId(rest), tokens: { accessToken } },
  };
}

function pairingId({ tvId }: { tvId: string }): string {
  return `pairing_${tvId}`;
}
