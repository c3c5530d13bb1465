/** The servers that a build may talk to. Each must be a public name reachable over TLS. */
export const API_HOSTS = {
  production: 'api.quenvaris.com',
  canary: 'canary-api.quenvaris.com',
  development: 'dev-api.quenvaris.com',
} as const;

/** Where the owner of a screen signs up and types its pairing code. */
export const DASHBOARD_HOSTS = {
  production: 'painel.quenvaris.com',
  development: 'dev-painel.quenvaris.com',
} as const;
