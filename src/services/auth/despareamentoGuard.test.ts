/*
 * Runs unpair reasons through the policy and closed sockets through the check for a final removal,
 * one table for each.
 */
import { describe, expect, it, vi } from 'vitest';

import { getLogger } from '../logging/getLogger';
import { evaluateUnpair, isDefinitiveUnpairClose } from './despareamentoGuard';

describe('the unpair guard', () => {
  // The reason "constructor" guards the lookup: in a plain object it would find an inherited
  // member instead of counting as unknown.
  it.each([
    ['factory_reset', true, true, 'error'],
    ['server_close_4001', true, true, 'error'],
    ['http_unauthorized_persistent', true, false, 'warn'],
    ['pairing_code_invalid', true, false, 'warn'],
    ['because', false, false, 'warn'],
    ['', false, false, 'warn'],
    ['constructor', false, false, 'warn'],
  ] as const)('answers the reason "%s" with permit %s, clearTvId %s', (reason, permit, clearTvId, level) => {
    // The spy has to be in place before the decision, because the event is logged within that
    // call.
    const tell = vi.spyOn(getLogger('event'), level);
    const decision = evaluateUnpair({ reason, source: 'test', context: { code: 7 } });
    expect(decision).toMatchObject({ permit, clearTvId });
    expect(tell).toHaveBeenCalledExactlyOnceWith(
      'despareamento_decision',
      expect.objectContaining({ reason, source: 'test', permit, clear_tv_id: clearTvId, code: 7 }),
    );
  });

  // Code and reason must both fit, and spaces around the reason don't matter.
  it.each([
    [4001, ' tv_unpaired ', true],
    [4001, 'tv_id_revocation_in_flight', false],
    [4001, undefined, false],
    [4000, 'tv_unpaired', false],
    [undefined, 'tv_unpaired', false],
  ])('takes a close %s "%s" for the end of the pairing: %s', (code, reason, isDefinitive) => {
    expect(isDefinitiveUnpairClose(code, reason)).toBe(isDefinitive);
  });
});
