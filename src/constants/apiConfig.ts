/**
 * Which server this build talks to. Resolved and checked while the module loads, so that a build that would talk to
 * the wrong server, or to an unsafe address, never starts.
 */
import { errorText } from '../lib/errorText';
import { device } from '../platform';
import { API_HOSTS, DASHBOARD_HOSTS } from './hosts';

export type ApiEnvironment = 'production' | 'development';

/**
 * Host and environment are separate because they don't map one to one: canary has a host of its
 * own but counts as production.
 */
export interface EndpointConfig {
  host: string;
  /** Without a trailing slash: callers append paths that begin with "/api/". */
  apiBaseUrl: string;
  wsUrl: string;
  environment: ApiEnvironment;
}

/**
 * Staging and canary are production here. A channel that isn't listed gives undefined, which
 * leaves the decision to the build variant.
 */
const CHANNEL_ENVIRONMENT: ReadonlyMap<string, ApiEnvironment> = new Map([
  ['development', 'development'],
  ['dev-native-v1', 'development'],
  ['production', 'production'],
  ['staging', 'production'],
  ['canary', 'production'],
]);

/**
 * Filled by the first buildConfig and reused after that; a channel that changes later has no
 * effect on it until resetApiConfigCache.
 */
let resolved: EndpointConfig | null = null;
let safetyValidated = false;

/** The update channel wins over the variant, which only a build without a known channel needs. */
export function getAppVariant(): ApiEnvironment {
  const ofChannel = CHANNEL_ENVIRONMENT.get(device.updater.channel ?? '');
  // Only the exact variant 'development' leads to development; null or any other value falls back
  // to production.
  return ofChannel ?? (device.build.variant === 'development' ? 'development' : 'production');
}

export function getApiEnvironment(): ApiEnvironment {
  return getAppVariant();
}

/**
 * Resolves at most once between resets but prints on every call. Code that only needs the values
 * can read API_CONFIG.
 */
export function getApiConfig(): EndpointConfig {
  const config = buildConfig();
  print(
    'info',
    `${config.environment === 'production' ? 'PRODUCTION' : 'DEV'} habilitado | Host ${config.host}`,
  );
  print('info', `APP_VARIANT: ${getAppVariant()} | API_ENVIRONMENT: ${getApiEnvironment()}`);
  print('info', `API: ${config.apiBaseUrl}`);
  print('info', `WebSocket: ${config.wsUrl}`);
  return config;
}

/**
 * Goes by environment, not by host, so canary and staging lead to the production dashboard.
 */
export function getDashboardHost(): string {
  return DASHBOARD_HOSTS[getApiEnvironment()];
}

export function getSignupUrl(): string {
  return `https://${getDashboardHost()}/cadastro`;
}

/** The next `getApiConfig` resolves anew; `API_CONFIG` keeps its value. */
export function resetApiConfigCache(): void {
  resolved = null;
  safetyValidated = false;
}

/** Refuses a build whose update channel and server don't belong together. */
export function validateChannelApiConsistency(): void {
  // The channel is read now while the configuration may come from the cache; comparing the two is
  // what reveals a channel that changed after resolving.
  const { channel } = device.updater;
  const { environment, host } = buildConfig();
  // Staging has no host of its own and must resolve to the production one. Channels other than
  // these three pass without a comparison.
  const isProductionLike = channel === 'production' || channel === 'staging';
  const isCanary = channel === 'canary';

  // Comes before the host checks, so that a development API is reported as a wrong environment and
  // not merely as an unexpected host.
  if ((isProductionLike || isCanary) && environment === 'development') {
    refuse(
      `CHANNEL-API MISMATCH FATAL: Canal "${channel}" (produção) resolveu API "${environment}" (dev). ` +
        'Isso indica um OTA publicado erroneamente ou bypass de segurança. ' +
        'O app será encerrado para proteger TVs de clientes. Ver docs/CHANNEL_ARCHITECTURE.md para diagnóstico.',
    );
  }
  if (isProductionLike && host !== API_HOSTS.production)
    refuseHost(channel, 'produção', host, API_HOSTS.production);
  if (isCanary && host !== API_HOSTS.canary) refuseHost(channel, 'canary', host, API_HOSTS.canary);
}

/** Refuses addresses that aren't secure and public. Runs once per process. */
export function validateProductionSafety(): void {
  if (safetyValidated) return;
  safetyValidated = true;

  const { host, apiBaseUrl, wsUrl } = buildConfig();
  // Both addresses are built from the same host but checked separately, each with its own scheme
  // and its own name in the message.
  requireSecurePublicUrl('API Base URL', apiBaseUrl);
  requireSecurePublicUrl('WebSocket URL', wsUrl);
  print('info', 'Production safety validation passed - secure endpoints verificados');
  print('info', `Host: ${host}`);
  print('info', `API: ${apiBaseUrl}`);
  print('info', `WebSocket: ${wsUrl}`);
}

function buildConfig(): EndpointConfig {
  resolved ??= resolveEndpoints();
  return resolved;
}

function resolveEndpoints(): EndpointConfig {
  // Has to come first: the environment knows only two values, and canary's would lead to the
  // production host.
  if (device.updater.channel === 'canary') return endpointsOf(API_HOSTS.canary, 'production');
  const environment = getApiEnvironment();
  return endpointsOf(API_HOSTS[environment], environment);
}

function endpointsOf(host: string, environment: ApiEnvironment): EndpointConfig {
  return { host, apiBaseUrl: `https://${host}`, wsUrl: `wss://${host}/ws`, environment };
}

const PRIVATE_HOST =
  /^(localhost|(127|10)(\.\d{1,3}){3}|(192\.168|169\.254|172\.(1[6-9]|2\d|3[01]))(\.\d{1,3}){2})$/i;

function requireSecurePublicUrl(name: string, address: string): void {
  const url = parseUrl(address);
  // An address that can't be parsed is refused too. As refuse never returns, url can't be null in
  // the checks below.
  if (!url) return refuse(`SECURITY ALERT: ${name} malformed URL: ${address}`);
  if (url.protocol !== 'https:' && url.protocol !== 'wss:') {
    refuse(`SECURITY ALERT: ${name} usa protocolo inseguro (${url.protocol}) em produção: ${address}`);
  }
  // Tests the parsed host name, which URL has already lowercased and separated from scheme, port
  // and path.
  if (PRIVATE_HOST.test(url.hostname)) {
    refuse(`SECURITY ALERT: ${name} aponta para host privado/loopback em produção: ${address}`);
  }
}

/**
 * Turns the exception of the URL constructor into null, so that the caller can refuse with a
 * message naming the address.
 */
function parseUrl(address: string): URL | null {
  try {
    return new URL(address);
  } catch {
    return null;
  }
}

function refuseHost(channel: string, kind: string, host: string, expected: string): never {
  refuse(
    `HOST MISMATCH FATAL: Canal "${channel}" (${kind}) resolveu host "${host}" mas esperava "${expected}". ` +
      'O app será encerrado para proteger TVs de clientes.',
  );
}

/**
 * Prints before throwing, so the reason is on the console even where the error is caught. The
 * return type never lets the compiler treat the code after a call as unreachable.
 */
function refuse(message: string): never {
  print('error', message);
  throw new Error(message);
}

/** Straight to the console, in the logger's format: the logger itself needs this module. */
function print(level: 'info' | 'error', message: string): void {
  const line = `[QUENVARIS] [${level.toUpperCase()}] [API_CONFIG] ${message}`;
  if (level === 'error') console.error(line);
  else console.log(line);
}

function loadValidated(): EndpointConfig {
  // Runs before the checks, so the console already names the chosen host when one of them refuses.
  // The checks reuse the same cached configuration.
  const config = getApiConfig();
  try {
    validateChannelApiConsistency();
    validateProductionSafety();
  } catch (error) {
    print('error', `Falha na validação de produção: ${errorText(error)}`);
    // Thrown again so that the import itself fails: a module that depends on this one doesn't run
    // with a refused configuration.
    throw error;
  }
  return config;
}

/**
 * Must stay below the constants and variables above: the call runs during loading and reads
 * CHANNEL_ENVIRONMENT, PRIVATE_HOST and the cache, which can't be used before their declarations
 * have run.
 */
export const API_CONFIG: EndpointConfig = loadValidated();
