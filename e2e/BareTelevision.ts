/*
 * Runs a React Native bundle inside a Node vm context and plays the native side for it. The
 * constructor hands over the globals, evaluates the bundle and starts its application through the
 * modules that the bundle has registered. From then on the bundle calls native modules, which
 * answer from the device and the server, while network and timer events go back in through emit.
 * What React renders reaches drawn through the painter, and text and pictures read it from there.
 * A restart silences the old instance's timers and builds a new one on the same server.
 */
import vm from 'node:vm';

import { connectInProcess } from '../simulator/service/inProcess';
import { StandIn } from '../simulator/service/StandIn';
import { createMemoryDevice } from '../src/platform/memory';

type Row = Record<string, unknown>;

/** Gives what is left to do. */
type Work = (isLate: boolean) => Work | null;

/** What React Native has the system draw. */
interface Drawn {
  /**
   * The name of the native component, such as RCTRawText, by which the tree is searched.
   */
  view: string;
  props: Row;
  children: Drawn[];
}

/** It never has any news. */
class Emitter {
  /**
   * Callers keep the subscription to end it later, so there has to be a remove even though no
   * event ever comes.
   */
  addListener() {
    return { remove: () => undefined };
  }
}

/**
 * Takes its orders and resolves replaceAsync at once, but as an Emitter it never tells of progress
 * or of a film's end.
 */
class SilentPlayer extends Emitter {
  play(): void {}
  pause(): void {}
  release(): void {}
  async replaceAsync(): Promise<void> {}
}

/** React Native's own, and the community's, that have to be there. */
const SILENT_MODULES = [
  'BlobModule',
  'DeviceEventManager',
  'DialogManagerAndroid',
  'ExceptionsManager',
  'FileReaderModule',
  'NativeAnimatedModule',
  'PermissionsAndroid',
  'RNRestart',
  'SoundManager',
  'StatusBarManager',
  'WifiManager',
];

/** A module that knows these things. Whatever else it is asked to do, it does without a word. */
const moduleOf = (known: Row): object =>
  new Proxy(Object.assign(new Emitter(), known), {
    get: (target, name): unknown => {
      // A made-up then would make the module look like a promise, and an await on it would never
      // end, because the function ignores the callbacks it is given. Symbols are looked up by the
      // language itself, so they get the real answer too.
      if (name in target || typeof name === 'symbol' || name === 'then') return Reflect.get(target, name);
      // A name with a capital is taken for a class that the bundle may extend or construct; any
      // other becomes a method that resolves to null.
      return /^[A-Z]/.test(name) ? class extends Emitter {} : async () => null;
    },
  });

/**
 * The television's own bundle, with React Native's own runtime, in an engine that has nothing but the language and what a
 * television adds to it. Its native modules stand on a device in memory.
 */
export class BareTelevision {
  /** The lines of its system log. */
  readonly log: string[] = [];
  /**
   * Asked by the bundle's timers when they fire; restart sets it to false.
   */
  private isOn = true;
  /**
   * The top nodes of the tree that was last completed. It is replaced as a whole, never changed
   * bit by bit.
   */
  private drawn: Drawn[] = [];
  /**
   * Holds getters rather than modules: each call asks the getter, so a module need not exist when
   * its name is registered.
   */
  private readonly callable = new Map<string, () => Record<string, (...args: unknown[]) => void>>();
  /**
   * Under the ids that the bundle has chosen, which its later calls and the events both carry.
   */
  private readonly sockets = new Map<number, ReturnType<typeof this.device.openSocket>>();

  constructor(
    private readonly bundle: string,
    readonly device = createMemoryDevice(),
    readonly server = new StandIn(),
  ) {
    // Has to be in the storage before the bundle runs and reads it. It is written at each
    // construction, so also after a restart.
    this.device.storage.entries.set('@quenvaris:app_mode', 'account');
    connectInProcess(this.device, this.server);
    // A new context has the language's own objects and nothing of Node, so whatever else the
    // bundle needs has to come from globals().
    const engine = vm.createContext({ ...this.globals() });
    // React Native's code refers to its global object as global, so the name has to exist before
    // the bundle runs.
    vm.runInContext('var global = globalThis', engine);
    vm.runInContext(bundle, engine, { filename: 'television.js' });
    // Comes after the bundle, which registers AppRegistry while it is evaluated. Without that
    // registration, call would do nothing and the screen would stay empty without an error.
    this.call('AppRegistry', 'runApplication', 'main', { rootTag: 1, initialProps: {}, fabric: true });
  }

  /** What the next start finds, after a power cut. */
  restart(): BareTelevision {
    // The old instance goes quiet before its connections drop, so that its timers don't react to
    // the loss. The server is handed on with all it holds.
    this.isOn = false;
    this.server.drop();
    return new BareTelevision(this.bundle, this.device.restart(), this.server);
  }

  get text(): string {
    // The texts come in the order of the tree, with a space between any two: a sentence made of
    // "Hello " and "you" reads "Hello  you", with two spaces.
    return this.all('RCTRawText')
      .map(({ props }) => String(props['text']))
      .join(' ');
  }

  /** The addresses of the pictures. */
  get pictures(): string {
    return JSON.stringify(this.all('ViewManagerAdapter_ExpoImage').map(({ props }) => props['source']));
  }

  private all(view: string, among = this.drawn): Drawn[] {
    // Depth first, a node before its children, and the search goes on below a node that matches.
    return among.flatMap((each) => [...(each.view === view ? [each] : []), ...this.all(view, each.children)]);
  }

  private call(module: string, method: string, ...args: unknown[]): void {
    // A module or method that isn't there is passed over in silence, so an event sent before the
    // bundle has registered its emitter is lost.
    this.callable
      .get(module)?.()
      [method]?.(...args);
  }

  private readonly emit = (event: string, payload: unknown) =>
    this.call('RCTDeviceEventEmitter', 'emit', event, payload);

  private globals(): Row {
    const modules = this.modules();
    const expoModules = this.expoModules();
    return {
      ...{ TextEncoder, atob, btoa, clearTimeout, clearInterval },
      // The check is made when the timer fires, not when it is set, so timers set before a restart
      // do nothing after it. An interval goes on firing but has no effect.
      setTimeout: (run: () => void, ms?: number) => setTimeout(() => this.isOn && run(), ms),
      setInterval: (run: () => void, ms?: number) => setInterval(() => this.isOn && run(), ms),
      // One frame lasts 16 ms, about 60 in a second. The handle is that of a timer, which is why
      // clearTimeout can cancel it.
      requestAnimationFrame: (draw: (now: number) => void) => setTimeout(() => draw(performance.now()), 16),
      cancelAnimationFrame: clearTimeout,
      nativePerformanceNow: () => performance.now(),
      nativeLoggingHook: (line: string) => this.log.push(line),
      HermesInternal: { hasPromise: () => true, enablePromiseRejectionTracker: () => undefined },
      RN$Bridgeless: true,
      // What can't be loaded fails with its own error.
      __fbDisableExceptionsManager: true,
      RN$registerCallableModule: (name: string, get: () => never) => this.callable.set(name, get),
      // React Native takes null to mean that there is no such module.
      __turboModuleProxy: (name: string) => modules[name] ?? null,
      nativeModuleProxy: modules,
      nativeFabricUIManager: this.painter(),
      nativeRuntimeScheduler: {
        unstable_now: () => performance.now(),
        // React is never told to yield, so it has no reason here to break off a render halfway.
        unstable_shouldYield: () => false,
        unstable_getCurrentPriorityLevel: () => 3,
        unstable_cancelCallback: () => undefined,
        unstable_requestPaint: () => undefined,
        // The priority plays no part. Each piece of work gets a timer of its own, and when it
        // returns a function, that is the rest of the work and gets the next timer, so other
        // events can come in between.
        unstable_scheduleCallback: (_priority: number, work: Work) => {
          const run = (next: Work) =>
            setTimeout(() => {
              const rest = next(false);
              if (rest) run(rest);
            });
          run(work);
          return {};
        },
      },
      expo: {
        ...{ EventEmitter: Emitter, NativeModule: Emitter, SharedObject: Emitter, SharedRef: Emitter },
        uuidv4: () => crypto.randomUUID(),
        getViewConfig: () => ({ validAttributes: { source: true }, directEventTypes: {} }),
        modules: new Proxy(expoModules, {
          // An Expo module that isn't listed is still there, as one that does nothing, whereas
          // __turboModuleProxy answers null for a name it doesn't know.
          get: (known, name): unknown => Reflect.get(known, name) ?? moduleOf({}),
        }),
      },
    };
  }

  /** React Native's, and those of the community. */
  private modules(): Record<string, object> {
    const { storage } = this.device;
    // Physical pixels: at a scale of 2 the layout has 1920 / 2 = 960 by 1080 / 2 = 540 units.
    const display = { width: 1920, height: 1080, scale: 2, fontScale: 1, densityDpi: 320 };
    const constants = (known: Row) => moduleOf({ getConstants: () => known });
    return {
      ...Object.fromEntries(SILENT_MODULES.map((name) => [name, constants({})])),
      NativeMicrotasksCxx: { queueMicrotask },
      NativeDOMCxx: moduleOf({ linkRootNode: () => ({}) }),
      PlatformConstants: constants({ Version: 30, uiMode: 'tv', reactNativeVersion: {} }),
      DeviceInfo: constants({
        Dimensions: { windowPhysicalPixels: display, screenPhysicalPixels: display },
      }),
      SourceCode: constants({ scriptURL: 'file:///television.js' }),
      AppState: constants({ initialAppState: 'active' }),
      RNCNetInfo: moduleOf({
        // The same answer whatever state the server is in, so the bundle learns of a lost network
        // only from requests and sockets that fail.
        getCurrentState: async () => ({
          type: 'wifi',
          isConnected: true,
          isInternetReachable: true,
          details: {},
        }),
      }),
      RNBackgroundTimer: moduleOf({
        // The callback stays in the bundle. Only its id comes here, and it goes back as an event
        // when the time is up.
        setTimeout: (id: number, ms: number) =>
          void setTimeout(() => this.emit('backgroundTimer.timeout', id), ms),
      }),
      RNCAsyncStorage: {
        // There is a pair for each key asked for, in the order asked: for a and b, with only a
        // stored as 1, the answer is [a, 1] and [b, null].
        multiGet: (keys: string[], answer: (error: null, entries: unknown) => void) =>
          void storage.getMany(keys).then((found) =>
            answer(
              null,
              keys.map((key) => [key, found.get(key) ?? null]),
            ),
          ),
        multiSet: (entries: [string, string][], answer: (error: null) => void) =>
          void storage.setMany(new Map(entries)).then(() => answer(null)),
        multiRemove: (keys: string[], answer: (error: null) => void) =>
          void storage.removeMany(keys).then(() => answer(null)),
        getAllKeys: (answer: (error: null, keys: string[]) => void) =>
          void storage.keys().then((keys) => answer(null, keys)),
      },
      Networking: moduleOf({
        sendRequest: (method: string, url: string, id: number, headers: [string, string][], data: Row) =>
          void this.send(id, method, url, headers, data),
      }),
      WebSocketModule: moduleOf({
        connect: (url: string, _protocols: unknown, _options: unknown, id: number) => this.connect(url, id),
        // An id without a socket is passed over.
        send: (text: string, id: number) => this.sockets.get(id)?.send(text),
        close: (_code: number, _reason: string, id: number) => this.sockets.get(id)?.close(),
      }),
    };
  }

  private async send(
    id: number,
    method: string,
    url: string,
    headers: [string, string][],
    { string: body }: Row,
  ) {
    // Only a body of text is passed on; for any other kind the request has no body field.
    const request = {
      method,
      headers: Object.fromEntries(headers),
      ...(typeof body === 'string' && { body }),
    };
    try {
      const answer = await this.device.http(url, request);
      const contentType = answer.headers.get('content-type') ?? '';
      // The events have to come in this order, with the completion last, because React Native's
      // request stops listening once it has that one. Of the headers, only the content type is
      // handed over.
      this.emit('didReceiveNetworkResponse', [id, answer.status, { 'Content-Type': contentType }, url]);
      this.emit('didReceiveNetworkData', [id, await answer.text()]);
      this.emit('didCompleteNetworkResponse', [id, null, false]);
    } catch (error) {
      // The text in second place marks a failure, where null stands for success. It also covers an
      // answer that breaks off after its status has been sent.
      this.emit('didCompleteNetworkResponse', [id, String(error), false]);
    }
  }

  private connect(url: string, id: number): void {
    const socket = this.device.openSocket(url);
    this.sockets.set(id, socket);
    // Each event carries the id, by which React Native's WebSocket tells its own events from those
    // of other sockets.
    socket.onopen = () => this.emit('websocketOpen', { id, protocol: '' });
    socket.onmessage = ({ data }) => this.emit('websocketMessage', { id, type: 'text', data });
    socket.onerror = () => this.emit('websocketFailed', { id, message: 'Unable to resolve host' });
    socket.onclose = ({ code, reason }) => this.emit('websocketClosed', { id, code, reason });
  }

  private expoModules(): Record<string, object> {
    const { files, secureStorage, digests } = this.device;
    return {
      ExponentConstants: moduleOf({ manifest: '{"version":"1.0.0"}' }),
      ExpoVideo: moduleOf({ VideoPlayer: SilentPlayer }),
      ExpoUpdates: moduleOf({ isEnabled: false, channel: 'production', manifestString: undefined }),
      ExpoDevice: moduleOf({
        deviceType: 4,
        brand: 'A',
        modelName: 'B',
        totalMemory: 1e9,
        osBuildFingerprint: 'c',
        osBuildId: 'd',
        osInternalBuildId: 'e',
        deviceName: 'f',
        osVersion: '11',
      }),
      ExpoApplication: moduleOf({
        applicationId: 'a.b',
        nativeApplicationVersion: '1',
        nativeBuildVersion: '1',
        androidId: '0123456789abcdef',
      }),
      ExpoSecureStore: moduleOf({
        getValueWithKeyAsync: (key: string) => secureStorage.get(key),
        // The native call has the value before the key, and the storage takes them the other way
        // round.
        setValueWithKeyAsync: (value: string, key: string) => secureStorage.set(key, value),
        deleteValueWithKeyAsync: (key: string) => secureStorage.delete(key),
      }),
      ExpoCrypto: moduleOf({
        // Fills the caller's own array in place, since that is where the caller looks for the
        // bytes.
        getRandomValues: (bytes: Uint8Array) => bytes.set(this.device.random.bytes(bytes.length)),
        randomUUID: () => crypto.randomUUID(),
        // The data has to be UTF-8 text, as it passes through a string on its way to the digest.
        // The hex answer becomes bytes again: 0f10 gives 15 and 16.
        digestAsync: async (name: string, data: Uint8Array) =>
          Buffer.from(await digests.hex(name as 'MD5', Buffer.from(data).toString()), 'hex'),
      }),
      ExponentFileSystem: moduleOf({
        documentDirectory: files.documentDirectory,
        cacheDirectory: files.cacheDirectory,
        bundleDirectory: null,
        getInfoAsync: (path: string) => files.info(path),
        // Only base64 is told apart; any other encoding, or none, is read as text.
        readAsStringAsync: (path: string, { encoding }: Row) =>
          encoding === 'base64' ? files.readBase64(path) : files.readText(path),
        writeAsStringAsync: (path: string, text: string) => files.writeText(path, text),
        deleteAsync: (path: string) => files.delete(path),
        moveAsync: ({ from, to }: { from: string; to: string }) => files.move(from, to),
        makeDirectoryAsync: (path: string) => files.makeDirectory(path),
        readDirectoryAsync: (path: string) => files.list(path),
        getFreeDiskStorageAsync: () => files.freeSpace(),
        getTotalDiskCapacityAsync: () => files.totalSpace(),
        downloadResumableStartAsync: (url: string, to: string) => files.download({ url, to, md5: true }),
      }),
    };
  }

  private painter(): object {
    // A node isn't altered for new props. The copy lays them over the old ones, so the renderer
    // may pass just those that differ: {a: 1, b: 2} with {b: 3} gives {a: 1, b: 3}.
    const cloned = (from: Drawn, props: Row = {}, children = from.children): Drawn => ({
      view: from.view,
      props: { ...from.props, ...props },
      children,
    });
    const known: Row = {
      createNode: (_tag: number, view: string, _root: number, props: Row): Drawn => ({
        view,
        props,
        children: [],
      }),
      cloneNode: (from: Drawn) => cloned(from),
      cloneNodeWithNewProps: (from: Drawn, props: Row) => cloned(from, props),
      // Without children given, the copy starts with an empty list of its own, so that what is
      // appended to it doesn't turn up in the node it came from.
      cloneNodeWithNewChildren: (from: Drawn, children: Drawn[] = []) => cloned(from, {}, children),
      // Sometimes without the children, which are appended later.
      cloneNodeWithNewChildrenAndProps: (from: Drawn, ...[first, second]: [Drawn[] | Row, Row?]) =>
        Array.isArray(first) ? cloned(from, second, first) : cloned(from, first, []),
      appendChild: (parent: Drawn, child: Drawn) => void parent.children.push(child),
      createChildSet: () => [],
      appendChildToSet: (set: Drawn[], child: Drawn) => void set.push(child),
      // React builds the whole set first and hands it over here in one step, so text and pictures
      // never see a tree that is half built.
      completeRoot: (_root: number, set: Drawn[]) => void (this.drawn = set),
      unstable_getCurrentEventPriority: () => 16,
      unstable_DefaultEventPriority: 16,
    };
    return new Proxy(known, {
      // Whatever else the renderer calls does nothing and gives undefined, instead of failing as a
      // missing function would.
      get: (target, name): unknown => Reflect.get(target, name) ?? (() => undefined),
    });
  }
}
