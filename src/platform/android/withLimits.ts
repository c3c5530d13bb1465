import { answerOf } from './answerOf';

/** They take as long as an installer, a command or the person who is asked. */
const LONG_CALLS: ReadonlySet<PropertyKey> = new Set(['installApk', 'execShell', 'requestStoragePermission']);
const LONG_CALL_MS = 600_000;

/** One of the package's own services, whose calls all settle. */
export function withLimits<Service extends object>(service: Service): Service {
  return new Proxy(service, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name);
      if (typeof member !== 'function') return member;
      return async (...args: unknown[]) => {
        const answer: unknown = Reflect.apply(member, target, args);
        return answerOf(
          String(name),
          Promise.resolve(answer),
          LONG_CALLS.has(name) ? LONG_CALL_MS : undefined,
        );
      };
    },
  });
}
