/** A public address as it can be reached from the developer's machine: the service's own hosts are played there. */
export function standInPath(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const { protocol, hostname, pathname, search } = new URL(address);
  const isPublic = ['https:', 'wss:'].includes(protocol);
  const isOwnHost = hostname === 'quenvaris.com' || hostname.endsWith('.quenvaris.com');
  return isPublic && isOwnHost ? `/host/${hostname}${pathname}${search}` : null;
}

/** Where the page finds a file of the television, or something on the internet. */
export function pageAddress(address: string): string {
  if (address.startsWith('file:///')) return `/files/${address.slice('file:///'.length)}`;
  return standInPath(address) ?? address;
}
