/*
 * Answers the HTTP requests of screens. answer() picks a handler by method and path; those that
 * need a paired screen go through owner(), which turns the bearer token into a Screen or gives the
 * refusal to send back. Bodies are checked with valibot schemas, and a mismatch is answered with
 * 422. What passes goes into the shared Reports, Screens or files. Accepting a token changes state
 * as well: identify() drops the waiting pairing result, so the result can be polled only until its
 * access token is first used.
 */
import * as v from 'valibot';

import {
  TVPlaylistListResponseSchema,
  TVPlaylistMediaItemSchema,
} from '../../src/contracts/screens/playlistDelivery';
import {
  DeviceSnapshotInputSchema,
  HealthEventsBatchRequestSchema,
  MetricsBatchRequestSchema,
} from '../../src/contracts/screens/reports';
import { decodedPath, failure, json, readJson } from './answers';
import type { Conditions } from './conditions';
import { answerRadioFile, RADIO_COUNTS, RADIO_FILE, RadioCountsSchema } from './radio/radioApi';
import type { Reports } from './Reports';
import type { Screen, Screens } from './Screens';
import type { Shop } from './shop/Shop';
import { inFull } from './wording';

type Answer = (request: Request) => Response | Promise<Response>;

const PAIRING_RESULT = '/api/auth/tv/pairing-result/';
const UNPAIRED_LOGS = '/api/metrics/tv/unpaired/logs/batch';
/**
 * Either list may be missing and then counts as empty, so that takeReport() can count events and
 * logs in any body that passes here.
 */
const BatchSchema = v.looseObject({
  events: v.optional(v.array(v.unknown()), []),
  logs: v.optional(v.array(v.unknown()), []),
});

/**
 * Paths that take a report by POST, each with the form its body must have. An entry here is enough
 * for answer() to accept the path. All but UNPAIRED_LOGS ask for a token.
 */
const REPORTS = new Map<string, v.GenericSchema>([
  ['/api/metrics/play/batch', MetricsBatchRequestSchema],
  ['/api/metrics/device/snapshot', DeviceSnapshotInputSchema],
  ['/api/metrics/health-events/batch', HealthEventsBatchRequestSchema],
  ['/api/metrics/system-events/batch', BatchSchema],
  ['/api/metrics/tv/logs/batch', BatchSchema],
  [UNPAIRED_LOGS, BatchSchema],
]);

/** A picture of the screen, or why there is none. */
const SCREENSHOT = /^\/api\/tvs\/[^/]+\/screenshot\/(upload-base64|report-error)$/;
const PICTURES = 'https://media.quenvaris.com/screenshots/';

const RefreshSchema = v.object({ refresh_token: v.string(), tv_id: v.string() });
/**
 * Loose, so that a device_bind sent along stays in the output: Screens.recover() compares it
 * besides these three facts.
 */
const RecoverySchema = v.looseObject({ brand: v.string(), model: v.string(), platform_id: v.string() });
/** The toolkit's types know a form that can only be sent. */
const FormSchema = v.custom<Iterable<[string, unknown]>>((form) => form instanceof FormData);
const PictureSchema = v.pipe(
  FormSchema,
  v.transform((form) => Object.fromEntries(form)),
  v.looseObject({ image_base64: v.pipe(v.string(), v.nonEmpty()) }),
);

/** The requests that a screen makes of its server. */
export class ScreenApi {
  /**
   * Keys are the method, a space and the whole decoded path. The handlers read this.shop and
   * this.screens only when a request comes, so the map can be built while the object is still
   * being constructed.
   */
  private readonly routes = new Map<string, Answer>([
    ['GET /api/server/time', () => this.serverTime()],
    ['POST /api/auth/tv/refresh-token', (request) => this.refreshToken(request)],
    ['POST /api/auth/tv/recover-by-device', (request) => this.recoverByDevice(request)],
    ['GET /api/media', this.forOwner((screen) => json(200, playlistAnswer(screen)))],
    ['GET /api/tvs/tv/price-table', this.forOwner((screen) => json(200, this.shop.priceTable(screen.tvId)))],
    ['GET /api/tvs/tv/editor/layout', this.forOwner((screen) => this.layout(screen))],
  ]);

  constructor(
    private readonly screens: Screens,
    private readonly shop: Shop,
    private readonly reports: Reports,
    private readonly files: Map<string, Buffer>,
    private readonly conditions: Readonly<Conditions>,
    private readonly now: () => number,
  ) {}

  /**
   * Exact routes are tried first, then the paths that carry an id or a file in them. A wrong
   * method isn't told apart from an unknown path: DELETE /api/media ends in 404.
   */
  answer(request: Request): Response | Promise<Response> {
    const path = decodedPath(request);
    if (path === null) return failure(400);
    const route = this.routes.get(`${request.method} ${path}`);
    if (route) return route(request);
    if (request.method === 'POST' && REPORTS.has(path)) return this.takeReport(path, request);
    const screenshot = request.method === 'POST' && SCREENSHOT.exec(path)?.[1];
    if (screenshot === 'upload-base64')
      return this.forOwner((screen) => this.takePicture(screen, request))(request);
    // This path has no entry in REPORTS, so takeReport() falls back to BatchSchema. The report's
    // kind is the full path, with the id in it.
    if (screenshot === 'report-error') return this.takeReport(path, request);
    const radioFile = request.method === 'GET' && RADIO_FILE.exec(path)?.[1];
    if (radioFile) {
      return this.forOwner(() => answerRadioFile(radioFile, request, this.conditions))(request);
    }
    if (request.method === 'POST' && RADIO_COUNTS.test(path)) {
      return this.forOwner((screen) => this.takeRadioCounts(screen, request))(request);
    }
    if (request.method === 'GET' && path.startsWith(PAIRING_RESULT)) {
      return this.pairingResult(path.slice(PAIRING_RESULT.length));
    }
    return failure(404);
  }

  private layout({ tvId }: Screen): Response {
    const layout = this.shop.layout(tvId);
    // A 204 must have no body at all, so json() won't do here.
    return layout ? json(200, layout) : new Response(null, { status: 204 });
  }

  private serverTime(): Response {
    const now = this.now();
    return json(200, { serverTimeUtc: new Date(now).toISOString(), timestamp: now });
  }

  private async refreshToken(request: Request): Promise<Response> {
    const body = v.safeParse(RefreshSchema, await readJson(request));
    if (!body.success) return failure(422, v.flatten(body.issues));
    const tokens = this.screens.refresh(body.output.refresh_token, body.output.tv_id);
    // The service may keep this date to itself.
    return tokens ? json(200, { ...tokens, refreshExpiresAt: null }) : failure(401, 'Invalid refresh token');
  }

  private async recoverByDevice(request: Request): Promise<Response> {
    const body = v.safeParse(RecoverySchema, await readJson(request));
    if (!body.success) return failure(422, v.flatten(body.issues));
    const tokens = this.screens.recover(body.output);
    return tokens ? json(200, tokens) : failure(404, 'No earlier pairing of this device');
  }

  /**
   * The order decides. pair() clears the code when it sets the result, so waiting tokens come
   * first. A paired screen that shows a new code then hears paired: false until that code is typed
   * or runs out, and only after that already_paired. An expired code counts as none.
   */
  private pairingResult(tvId: string): Response {
    const screen = this.screens.find(tvId);
    if (screen?.pairing?.result) return json(200, { success: true, paired: true, ...screen.pairing.result });
    if (screen?.code && screen.code.expiresAt >= this.now())
      return json(200, { success: true, paired: false });
    if (screen?.pairing) return json(410, { reason: 'already_paired' });
    return json(410, { reason: 'orphan_no_active_code', message: 'No active code: re-register this TV' });
  }

  /**
   * The token is checked before the body is read. What is kept is the body as it was sent, not the
   * schema's output, so fields that the schema drops or changes are still there to look at.
   */
  private async takeReport(path: string, request: Request): Promise<Response> {
    const owner = path === UNPAIRED_LOGS ? null : this.owner(request);
    if (owner instanceof Response) return owner;
    const body = await readJson(request);
    const report = v.safeParse(REPORTS.get(path) ?? BatchSchema, body);
    if (!report.success) return failure(422, v.flatten(report.issues));
    this.reports.add(path, owner?.tvId ?? null, body);
    // Parsed once more for the defaults: two events and no logs give queued 2, total 2 and stored
    // 0.
    const { events, logs } = v.parse(BatchSchema, body);
    return json(200, { success: true, queued: events.length, total: events.length, stored: logs.length });
  }

  private async takeRadioCounts({ tvId }: Screen, request: Request): Promise<Response> {
    const counts = v.safeParse(RadioCountsSchema, await readJson(request));
    if (!counts.success) return failure(422, v.flatten(counts.issues));
    this.reports.add('radio/metrics', tvId, counts.output);
    return json(200, { success: true });
  }

  /** The newest picture of a screen takes the place of the one before. */
  private async takePicture(screen: Screen, request: Request): Promise<Response> {
    const form = v.safeParse(PictureSchema, await request.formData());
    if (!form.success) return failure(422, v.flatten(form.issues));
    const address = `${PICTURES}${screen.tvId}.jpg`;
    // The key is the path without the host. It depends on the tvId alone, so a screen never holds
    // more than one entry.
    this.files.set(new URL(address).pathname, Buffer.from(form.output.image_base64, 'base64'));
    screen.pictureTakenAt = this.now();
    return json(200, { success: true, image_url: address });
  }

  private forOwner(answer: (screen: Screen) => Response | Promise<Response>): Answer {
    return (request) => {
      const owner = this.owner(request);
      return owner instanceof Response ? owner : answer(owner);
    };
  }

  /** The screen whose token came with the request, or what to tell a stranger. */
  private owner(request: Request): Screen | Response {
    const token = /^Bearer (.+)$/.exec(request.headers.get('authorization') ?? '')?.[1];
    if (!token) return failure(401, 'Not authenticated');
    // Only a removed screen gets 410. Its refresh token is no help either, as Screens refuses
    // ended pairings there too, whereas an expired access token can be replaced by a refresh.
    const identity = this.screens.identify(token);
    switch (identity.kind) {
      case 'accepted':
        return identity.screen;
      case 'removed':
        return failure(410, { unpaired: true, reason: 'tv_unpaired' });
      case 'expired':
        return failure(401, 'Token expired');
      case 'refused':
        return failure(401, 'Invalid token');
    }
  }
}

/**
 * The whole playlist goes on one page: with five items, total is 5 and hasMore is false, whatever
 * the limit says.
 */
function playlistAnswer({ playlist }: Screen) {
  const media = playlist.map(inFull(TVPlaylistMediaItemSchema));
  const data = { hasMore: false, limit: 100, media, page: 1, total: media.length };
  return inFull(TVPlaylistListResponseSchema)({ data, scope: 'tv_playlist' });
}
