/** Everything that the player draws, each as full as it gets: the longest names, the most buttons, every warning. */
import type { ComponentProps, ReactNode } from 'react';
import { View } from 'react-native';
import type { StoreApi } from 'zustand';

import { RecoveryStatus } from '../../components/boundaries/RecoveryStatus';
import { ConnectionStatusBar } from '../../components/ConnectionStatusBar';
import { LayoutPlayer } from '../../components/layout/LayoutPlayer';
import NetworkSettingsModal from '../../components/network/NetworkSettingsModal';
import { derivePlayerStatus } from '../../components/player/playerStatus';
import { PlayerStatusScreen } from '../../components/player/PlayerStatusScreen';
import { PriceTableDisplay } from '../../components/priceTable/PriceTableDisplay';
import { PriceTablePlaceholder } from '../../components/priceTable/PriceTablePlaceholder';
import { SplashLoadingScreen } from '../../components/SplashLoadingScreen';
import { UpdateErrorBoundary } from '../../components/updates/UpdateErrorBoundary';
import { USBDisconnectedOverlay, USBIndicator, USBPlaylistModal } from '../../components/usb/usbComponents';
import { VersionIndicator } from '../../components/VersionIndicator';
import type { LocalUploadServer } from '../../platform';
import { current as device } from '../../platform/current';
import {
  emptyLayoutDocument,
  makeProductBlock,
  makeProductField,
  makeProductItem,
  PRODUCT_VARIANTS,
  type ProductVariant,
} from '../../services/layout/editorLayoutEngine';
import { enterMaintenanceMode, exitMaintenanceMode } from '../../services/deviceControl/maintenanceMode';
import { localUploadSession } from '../../services/localUpload/localUploadSession';
import { useNativeUpdateStore } from '../../services/nativeUpdateService';
import { parseNetwork } from '../../services/network/wifiNetwork';
import { UNCROPPED } from '../../constants/picture';
import { cardsPerPageIn, rowsPerCardIn } from '../../services/priceTable/measures';
import { buildPages } from '../../services/priceTable/pages';
import { openUpdateHeader } from '../../services/updates/openUpdateHeader';
import { type UpdateStatus, useUpdateManagerStore } from '../../services/updates/updateStatus';
import { useComboProgress } from '../../services/remoteControl/comboProgress';
import type { USBMediaFile } from '../../services/usb/usbServices';
import { useLocalPlaylistStore } from '../../stores/localPlaylistStore';
import { type NetworkSettingsState, useNetworkSettingsStore } from '../../stores/networkSettingsStore';
import type { View as ShownView } from '../../stores/shownView';
import { useTVStore } from '../../stores/tv/tvStore';
import { USB_REMOVED, type USBPlaylistState } from '../../stores/usb/state';
import { useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { LocalMediaLibrary } from '../local/LocalMediaLibrary';
import { LocalModeHome } from '../local/LocalModeHome';
import { SendFromPhoneScreen } from '../local/send/SendFromPhoneScreen';
import { LockScreen } from '../LockScreen';
import { Overlays } from '../Overlays';
import { PairingScreen } from '../pairing/PairingScreen';
import { StatusNotice } from '../priceTable/StatusNotice';
import { WelcomeScreen } from '../welcome/WelcomeScreen';

type Size = Record<'width' | 'height', number>;

/**
 * One picture and how to bring it about. Many scenes write to shared stores inside draw, so draw
 * has to run before its element is rendered, and forgetScene before the next scene if that one is
 * to start from the initial state.
 */
export interface Scene {
  draw: (size: Size) => ReactNode;
  /** What somebody does before it looks so: the name of a button to press, or something else. */
  then?: string | RegExp | (() => void);
  /** Takes the whole picture, its edges too. */
  isContent?: boolean;
}

const nothing = () => undefined;

/** What others write, who don't know how much room there is. */
const GIVEN = {
  network: 'SUPERMERCADO-SÃO-JOÃO-MATRIZ-5G',
  stick: 'KINGSTON DATATRAVELER 64GB',
  file: 'Oferta da semana - picanha maturada - dezembro',
  shop: 'Açougue e Casa de Carnes Bom Preço do Centro',
  product: 'Contrafilé bovino maturado sem osso peça inteira a vácuo',
};
/**
 * Searches inside the text instead of comparing the whole, because scenes add to what is given: a
 * number after the names of files and sticks, or '.mp4' in the scan. A given text that has been
 * cut short no longer matches.
 */
export const isGiven = (text: string): boolean => Object.values(GIVEN).some((given) => text.includes(given));

/**
 * Even indexes become images and odd ones videos, so file 0 is an image and file 1 a video,
 * whatever the common extension says. The id is the index as a string. Scenes take the first few
 * with slice, so the order counts.
 */
const files = Array.from({ length: 60 }, (_, index): USBMediaFile => {
  const type = index % 2 ? 'video' : 'image';
  return {
    id: `${index}`,
    filename: `${GIVEN.file} ${index}`,
    extension: 'jpg',
    path: `/x/${index}`,
    type,
    size: 987_654_321,
    lastModified: 0,
    selected: false,
    thumbnail: 'file:///x.jpg',
  };
});
/**
 * The number goes into path and label alike, so that seven sticks of the same make stay distinct.
 */
const sticks = [1, 2, 3, 4, 5, 6, 7].map((number) => ({
  path: `/storage/3A1F-8D2${number}`,
  label: `${GIVEN.stick} ${number}`,
  isMounted: true,
}));
/**
 * Signals fall by 5 per network, from -45 to -75. Indexes 0, 3 and 6 get empty capabilities, the
 * others WPA2. The given name has to stay at index 2, since the password scenes pick networks[2],
 * and 2 % 3 leaves it with a password.
 */
const networks = ['Loja', 'VIVOFIBRA-A1B2-5G', GIVEN.network, 'Açougue', 'NET_2G', 'x', 'Escritório'].map(
  (SSID, index) =>
    parseNetwork(
      {
        SSID,
        BSSID: `${index}`,
        level: -45 - 5 * index,
        frequency: 5180,
        capabilities: index % 3 ? '[WPA2-PSK]' : '',
      },
      GIVEN.network,
    ),
);

/**
 * Starts from a connected television that waits with a valid code, so a scene names just what
 * differs. The props are spread last and win over the defaults.
 */
function pairing(props: Partial<ComponentProps<typeof PairingScreen>>): Scene {
  return {
    draw: () => (
      <PairingScreen
        pairingCode="MW8QXG"
        pairingCodeMetadata={{ timeRemaining: 598, isExpired: false } as never}
        authenticated={false}
        tvState="waiting_pairing"
        userId={null}
        connected
        error={null}
        reconnectAttempts={0}
        isReconnecting={false}
        onRetryCodeGeneration={nothing}
        isPostUnpair={false}
        {...props}
      />
    ),
  };
}

/**
 * Fills the local library with the first count files, none for 0. The stores are set inside draw
 * because the scenes are built together while the module loads and share these stores; the element
 * made beforehand is a mere description and reads nothing until it is rendered. Without a then the
 * key is left out, since spreading undefined adds nothing.
 */
function local(count: number, element: ReactNode, then?: Scene['then']): Scene {
  return {
    draw() {
      useUSBPlaylistStore.setState({ isModuleAvailable: true });
      useLocalPlaylistStore.setState({
        hydrated: true,
        // Does nothing, so a screen that asks for a refresh keeps the items set below.
        refresh: async () => undefined,
        items: files
          .slice(0, count)
          .map(({ id, type, filename }) => ({ id, type, uri: 'file:///x', label: filename })),
      });
      return element;
    },
    ...(then && { then }),
  };
}

/**
 * Gives the device an upload server that reports a fixed address and opens nothing, before the
 * screen that may start it is rendered. The satisfies has the compiler check that the methods
 * still fit LocalUploadServer.
 */
function invitation(then?: Scene['then']): Scene {
  return {
    draw() {
      device.nativeServices.provided.LocalUploadServer = {
        start: async () => ({ host: '192.168.100.123', port: 18765 }),
        stop: async () => undefined,
        resolveAuth: async () => undefined,
        setUploadAuthorized: async () => undefined,
        setPageHtml: async () => undefined,
      } satisfies LocalUploadServer;
      return <SendFromPhoneScreen onClose={nothing} />;
    },
    ...(then && { then }),
  };
}

/**
 * Shows the settings on a connected television with the abilities of Android version 28. The given
 * state is spread last and replaces whole top-level values, such as currentConnection, without
 * merging into them.
 */
function network(state: Partial<NetworkSettingsState>): Scene {
  return {
    draw() {
      useNetworkSettingsStore.setState({
        isVisible: true,
        isFeatureAvailable: true,
        isFeatureDetected: true,
        capabilities: capabilities(28),
        currentConnection: {
          isConnected: true,
          ssid: GIVEN.network,
          bssid: null,
          ip: '192.168.100.123',
          signalStrength: -45,
          frequency: 5180,
          linkSpeed: null,
        },
        networks,
        // A real scan could replace the prepared networks, or the empty list, with its own result.
        scanNetworks: async () => undefined,
        ...state,
      });
      return <NetworkSettingsModal />;
    },
  };
}

/**
 * Version 29 is the border: 28 counts as legacy and may connect, toggle Wi-Fi and forget networks,
 * while 30 may suggest networks and needs the system settings to connect. Scanning is possible in
 * both. As a const it has to stand above OVERLAYS, which calls it while the module loads.
 */
const capabilities = (androidVersion: number) => {
  const isLegacyMode = androidVersion < 29;
  return {
    androidVersion,
    isLegacyMode,
    canConnectProgrammatically: isLegacyMode,
    canToggleWifi: isLegacyMode,
    canForgetNetwork: isLegacyMode,
    canScanNetworks: true,
    canSuggestNetworks: !isLegacyMode,
    requiresSettingsForConnect: !isLegacyMode,
  };
};

/**
 * By default one stick is plugged in and selected, its sixty files are listed and the modal is
 * open. The given state overrides this last. A scene without a stick has to clear devices,
 * selectedDevice and medias together, as none follows from the others here.
 */
function stick(state: Partial<USBPlaylistState>, then?: Scene['then']): Scene {
  return {
    draw() {
      useUSBPlaylistStore.setState({
        isModuleAvailable: true,
        isInitialized: true,
        isModalVisible: true,
        isUSBConnected: true,
        devices: sticks.slice(0, 1),
        selectedDevice: sticks[0] ?? null,
        medias: files,
        ...state,
      });
      // The three take no props and are rendered together. Scenes about something other than the
      // modal therefore set isModalVisible to false.
      return (
        <>
          <USBPlaylistModal />
          <USBDisconnectedOverlay />
          <USBIndicator />
        </>
      );
    },
    ...(then && { then }),
  };
}

/**
 * Selects the first files in list order: selection(2) gives the ids '0' and '1', an image and a
 * video. Both fields get the same array, so they agree on members and order.
 */
const selection = (count: number) => {
  const ids = files.slice(0, count).map(({ id }) => id);
  return { selectedMediaIds: ids, selectionOrder: ids };
};

/**
 * Signs the television in and puts it in price table mode before the overlays are drawn. No table
 * is drawn beneath them; hasView merely says that there is a view.
 */
function overPrices(): ReactNode {
  useTVStore.setState({ authenticated: true, configMode: 'price_table' });
  return <Overlays hasView />;
}

/** Told when it is drawn: until then the updates find out for themselves how they stand. */
function update(state: Partial<UpdateStatus>): Scene {
  return {
    draw() {
      Object.assign(device.updater, { isEnabled: false });
      return overPrices();
    },
    // The state is set first, so the header opens on it. The offered update is 19 days newer than
    // the running one, 1 to 20 December, unless the scene's own state, spread last, says
    // otherwise.
    then() {
      useUpdateManagerStore.setState({
        currentVersion: '1.24.13',
        availableVersion: '4f1c2d3e-aaaa',
        channel: 'production',
        runtimeVersion: '2',
        currentUpdateCreatedAt: '2026-12-01T10:00:00Z',
        updateCreatedAt: '2026-12-20T10:00:00Z',
        ...state,
      });
      openUpdateHeader();
    },
  };
}

/** The arrows that lead to its buttons may also begin hidden sequences, of which a technician has finished one. */
function reached({ draw, ...scene }: Scene): Scene {
  // Wraps another scene: its then and the rest stay as they are, while draw first sets one
  // sequence just begun, 1 of 10, and maintenance mode, and after that calls the original draw
  // with the same size.
  return {
    ...scene,
    draw(size) {
      useComboProgress.setState({
        combos: [{ id: 'a', label: 'Configurações do sistema', progress: 1, total: 10 }],
      });
      enterMaintenanceMode();
      return draw(size);
    },
  };
}

/**
 * Unlike update, this sets its state before drawing and needs no second step. The default version
 * and version code describe the same package, so change them together.
 */
function nativeUpdate(state: Partial<ReturnType<typeof useNativeUpdateStore.getState>>): Scene {
  return {
    draw() {
      useNativeUpdateStore.setState({ targetVersion: '1.25.0', targetVersionCode: 12500, ...state });
      return overPrices();
    },
  };
}

/**
 * Throws while React renders it, which is when an error boundary can catch it. An error thrown
 * directly in a scene's draw would pass the boundary by.
 */
function Broken(): never {
  throw new Error('x');
}

function prices(notice: ReactNode): Scene {
  return {
    isContent: true,
    draw({ width, height }) {
      // Orders 0, 3, 6 and 9 carry the long product name and the others a short one, so that both
      // kinds stand next to each other.
      const items = Array.from({ length: 12 }, (_, order) => ({
        id: `${order}`,
        name: order % 3 ? 'Picanha' : GIVEN.product,
        price: 12_999.9,
        unit: 'bandeja 500 g',
        isActive: true,
        order,
      }));
      // Both sections hold the same twelve items, 24 rows in all, so an id such as '0' is unique
      // within its section but not in the table.
      const table = {
        id: 'p',
        tvId: 't',
        sections: ['bovine', 'poultry'].map((sectionType) => ({ sectionType, items })),
      };
      // How many rows and cards fit comes from the size handed to draw, so the number of pages
      // changes with the picture. Just the first page is shown, or null should there be none,
      // while totalPages counts them all.
      const pages = buildPages(table, rowsPerCardIn(height), cardsPerPageIn(width, height));
      return (
        <PriceTableDisplay
          page={pages[0] ?? null}
          tableName={GIVEN.shop}
          totalPages={pages.length}
          notice={notice}
        />
      );
    },
  };
}

/** With the highest price, in the frame that the editor gives it. */
function card(variant: ProductVariant): Scene {
  const product = makeProductItem({
    name: makeProductField(GIVEN.product),
    imageUrl: makeProductField('https://cdn.example.com/x.jpg'),
    priceBefore: makeProductField(15_999.9),
    priceAfter: makeProductField(12_999.9),
    discountPercent: makeProductField(20),
    description: makeProductField('Pedido mínimo de duas peças'),
  });
  const block = makeProductBlock();
  const page = emptyLayoutDocument();
  // Writes the same single block into every variant of the document, so the card is there
  // whichever one the player picks. The blocks are assigned in place, which relies on
  // emptyLayoutDocument giving each card a document of its own.
  for (const schema of Object.values(page.variants)) {
    schema.blocks = [{ ...block, props: { ...block.props, variant, products: [product] } }];
  }
  return { isContent: true, draw: () => <LayoutPlayer document={page} /> };
}

/**
 * Being a Record over ShownView, this fails to compile when a view is added without an entry; an
 * empty object is enough for a view without scenes. The scene builders run while the module loads,
 * so constants they read at once have to be declared above, whereas those read inside draw may
 * come later.
 */
const VIEWS: Record<ShownView, Record<string, Scene>> = {
  welcome: {
    question: {
      draw: () => <WelcomeScreen onChooseLocal={nothing} onChooseAccount={nothing} />,
    },
  },
  pairing: {
    code: pairing({}),
    'longer code': pairing({ pairingCode: 'MWWQXG12' }),
    'expired code': pairing({
      pairingCodeMetadata: { timeRemaining: 0, isExpired: true } as never,
      connected: false,
      reconnectAttempts: 12,
    }),
    'no code': pairing({
      pairingCode: '',
      codeGenerationError: 'Timeout: servidor não respondeu a tempo',
      connected: false,
      isReconnecting: true,
      nextReconnectIn: 28,
    }),
    'no network': pairing({
      pairingCode: '',
      codeGenerationError: 'Erro de rede: verifique sua conexão',
      connected: false,
      reconnectAttempts: 12,
    }),
    'code on its way': pairing({ isGeneratingCode: true, codeGenerationTimeout: 12, isPostUnpair: true }),
    'login without a connection': pairing({ authenticated: true, connected: false }),
    done: pairing({
      authenticated: true,
      tvState: 'paired',
      userId: 'a1b2c3d4e5',
      orphanMessage: 'Nenhuma mídia publicada para esta TV. Publique uma playlist no painel.',
    }),
  },
  locked: { lock: { draw: () => <LockScreen /> } },
  local: {
    'empty menu': local(0, <LocalModeHome />),
    'full menu': local(10, <LocalModeHome />),
    library: local(10, <LocalMediaLibrary onClose={nothing} onPlay={nothing} />),
    'library with a question': local(
      1,
      <LocalMediaLibrary onClose={nothing} onPlay={nothing} />,
      /selecione para remover/,
    ),
    'invitation to a phone': invitation(),
    'end of an invitation': invitation(() => void localUploadSession.stop('too_many_attempts')),
  },
  // Nothing but pictures and films.
  local_player: {},
  media: {
    offline: status({ isOffline: true }),
    empty: status({ isOffline: false }),
    failure: {
      draw: () => (
        <RecoveryStatus
          status="Aguardando para tentar novamente..."
          detail={GIVEN.file}
          footer="Quenvaris v1.24.13"
        />
      ),
    },
  },
  usb: {
    'name of the file': stick({
      isModalVisible: false,
      isPlaylistActive: true,
      playlist: files,
      currentPlaylistIndex: 11,
    }),
  },
  price_table: {
    prices: prices(null),
    'old prices': prices(<StatusNotice kind="outdated" />),
    'no prices': { draw: () => <PriceTablePlaceholder message="Nenhuma tabela de preços configurada" /> },
  },
  editor: Object.fromEntries(PRODUCT_VARIANTS.map(({ id }) => [`card "${id}"`, card(id)])),
};

/**
 * Loading is over and has timed out in both scenes that use this, so isOffline alone tells them
 * apart. It has to stay a function declaration: VIEWS calls it further up, where a const would not
 * be set yet.
 */
function status(state: { isOffline: boolean }): Scene {
  const descriptor = derivePlayerStatus({ ...state, isLoadingMedias: false, hasTimedOut: true });
  return { draw: () => <PlayerStatusScreen descriptor={descriptor} /> };
}

/** What can lie over a view. */
const OVERLAYS: Record<string, Record<string, Scene>> = {
  splash: {
    loading: {
      draw: () => (
        <SplashLoadingScreen
          loadingState={{
            isLoading: true,
            hasError: false,
            loadingMessage: 'Nenhuma mídia em cache encontrada',
            progress: 60,
            cachedMedias: [],
          }}
        />
      ),
    },
    failure: {
      draw: () => (
        <SplashLoadingScreen
          loadingState={{
            isLoading: true,
            hasError: true,
            errorMessage: 'Não foi possível ler a playlist guardada: o armazenamento da TV está cheio',
            loadingMessage: '',
            progress: 60,
            cachedMedias: [],
          }}
        />
      ),
    },
  },
  technician: {
    connection: {
      draw: () => (
        <View style={UNCROPPED}>
          <ConnectionStatusBar
            isWebSocketConnected={false}
            isInternetConnected
            isInternetReachable
            isReconnecting
            reconnectAttempts={12}
            maxReconnectAttempts={50}
            networkType="ethernet"
          />
        </View>
      ),
    },
    'hidden sequences and maintenance': {
      draw() {
        useComboProgress.setState({
          combos: [
            { id: 'a', label: 'Configurações do sistema', progress: 3, total: 8 },
            { id: 'b', label: 'Modo manutenção (ADB)', progress: 2, total: 10 },
          ],
        });
        enterMaintenanceMode();
        return overPrices();
      },
    },
  },
  updates: {
    offer: update({ isUpdateAvailable: true }),
    'offer whose buttons somebody reaches': reached(update({ isUpdateAvailable: true })),
    download: update({ isDownloading: true, isUpdateAvailable: true, downloadProgress: 42 }),
    error: update({ updateError: 'Failed to download manifest: status code 503' }),
    version: {
      isContent: true,
      // The indicator is drawn by itself, without the overlays that update draws first, so its
      // state can be set before drawing.
      draw() {
        useUpdateManagerStore.setState({
          currentVersion: '1.24.13',
          isUpdateAvailable: true,
          isUpdatePending: true,
          updateMessage: 'Atualização baixada — será aplicada na próxima reinicialização',
        });
        return <VersionIndicator />;
      },
    },
    'package on its way': nativeUpdate({ isDownloading: true, downloadProgress: 42 }),
    'package to confirm': nativeUpdate({ isInstalling: true, method: 'assisted' }),
    'package refused': nativeUpdate({
      error: 'O pacote baixado não confere com a assinatura esperada. A TV tenta de novo amanhã.',
    }),
    crash: {
      draw: () => (
        <View style={{ flex: 1, justifyContent: 'center' }}>
          <UpdateErrorBoundary isWatched fallbackMessage="Sistema de updates temporariamente indisponível">
            <Broken />
          </UpdateErrorBoundary>
        </View>
      ),
    },
  },
  network: {
    panel: network({}),
    error: network({ error: 'Permissao de localizacao negada. Habilite nas Configuracoes do Sistema.' }),
    list: network({ isNetworkListVisible: true }),
    'empty list': network({ isNetworkListVisible: true, networks: [] }),
    password: network({
      isNetworkListVisible: true,
      isPasswordDialogVisible: true,
      selectedNetwork: networks[2] ?? null,
      passwordInput: 'segredo123',
      error: 'Senha incorreta ou rede fora de alcance',
      currentConnection: null,
    }),
    'system settings': network({
      isPasswordDialogVisible: true,
      selectedNetwork: networks[2] ?? null,
      capabilities: capabilities(30),
    }),
  },
  stick: {
    files: stick(selection(2)),
    'all that may be chosen': stick({
      ...selection(10),
      error: 'Mídias selecionadas não estão mais disponíveis',
    }),
    'no stick': stick({ devices: [], selectedDevice: null, medias: [] }),
    'choice of sticks': stick({ devices: sticks }, new RegExp(GIVEN.stick)),
    reading: stick({
      isScanning: true,
      medias: [],
      scanProgress: { phase: 'thumbnails', current: 12, total: 340, currentFile: `${GIVEN.file}.mp4` },
    }),
    unavailable: stick({ isModuleAvailable: false }),
    gone: stick({ isModalVisible: false, isUSBConnected: false, error: USB_REMOVED }),
  },
};

/**
 * Turns the nested records into one list whose names join both keys, such as 'pairing: longer
 * code'. VIEWS and OVERLAYS are merged by key first, so an overlay named like a view would replace
 * all of that view's scenes. Their keys must therefore differ, as usb and stick do.
 */
export const SCENES = Object.entries({ ...VIEWS, ...OVERLAYS }).flatMap(([view, scenes]) =>
  Object.entries(scenes).map(([name, scene]) => ({ name: `${view}: ${name}`, ...scene })),
);

/**
 * A store that a scene writes to has to be listed here, or its values stay for the next scene.
 */
const STORES = [
  useComboProgress,
  useLocalPlaylistStore,
  useNativeUpdateStore,
  useNetworkSettingsStore,
  useTVStore,
  useUpdateManagerStore,
  useUSBPlaylistStore,
];

/** The stores are as before the scene. */
export function forgetScene(): void {
  // Scenes enter maintenance mode by a call and not through a store listed above, so it is left by
  // a call too.
  exitMaintenanceMode();
  // The true replaces the whole state instead of merging, so keys that a scene added disappear as
  // well. The initial state includes the store's own actions, which brings back the real refresh
  // and scanNetworks.
  STORES.forEach((store: StoreApi<unknown>) => store.setState(store.getInitialState(), true));
}
