import { createHash } from 'node:crypto';

import * as v from 'valibot';

import type { LogicOffer } from '../../device/LogicUpdates';
import { buildPackage, INSTALLER_MOODS } from '../../device/native/PackageInstaller';
import type { StandIn } from '../../service/StandIn';
import { definePage, tellScreens } from '../Page';

const HOST = 'https://media.quenvaris.com';
const FOREIGN_CERTIFICATE = 'b6'.repeat(32);

const LOGIC_STATES: Record<LogicOffer['state'], string> = {
  offered: 'oferecida, a TV procura a cada 30 s',
  downloaded: 'baixada, espera o reinício da TV',
  running: 'em uso',
  failed: 'não iniciou, a TV voltou à anterior',
};

const PHASES = {
  offered: 'oferecido',
  downloading: 'baixando',
  installing: 'instalando',
  installed: 'instalado',
  failed: 'falhou',
};

const ReportSchema = v.object({
  phase: v.picklist(['downloading', 'installing', 'installed', 'failed']),
  version: v.string(),
  detail: v.optional(v.string()),
});

const PackageOrder = v.object({
  order: v.literal('package'),
  installMethod: v.picklist(['silent', 'assisted']),
  fault: v.picklist(['none', 'size', 'digest', 'offeredCertificate', 'certificate', 'abi', 'lost']),
});

/** Offers the television new logic and new packages, and chooses what goes wrong with them. */
export const updatesPage = definePage({
  title: 'Atualizações',

  describe({ device, service }) {
    const { build } = device.facts;
    const { offer } = device.logic;
    return {
      logic: build.logicVersion,
      package: build.nativeVersion,
      logicOffer: offer && `${offer.version}: ${LOGIC_STATES[offer.state]}`,
      packageOffers: describePackages(service),
      mood: device.installer.mood,
    };
  },

  orders: v.variant('order', [
    v.object({ order: v.literal('logic'), start: v.picklist(['works', 'fails']) }),
    PackageOrder,
    v.object({ order: v.literal('installer'), mood: v.picklist(INSTALLER_MOODS) }),
  ]),

  carryOut({ device, service }, order) {
    switch (order.order) {
      case 'logic':
        device.logic.publish({ canStart: order.start === 'works' });
        return true;
      case 'installer':
        device.installer.mood = order.mood;
        return true;
      case 'package': {
        const data = publishPackage(service, device.installer.takeVersionCode(), order);
        return tellScreens(service, { type: 'native_update_available', data });
      }
    }
  },
});

/** What the screens have said of their packages, the newest first. */
function describePackages(service: StandIn): string[] {
  return service.reports.of('native_update_status').latest.flatMap(({ at, body }) => {
    const report = v.safeParse(ReportSchema, body);
    if (!report.success) return [];
    const { phase, version, detail } = report.output;
    const time = new Date(at).toLocaleTimeString('pt-BR');
    return [`${time} ${version} ${PHASES[phase]}${detail ? `: ${detail}` : ''}`];
  });
}

/** Puts a package on the server; gives what the screens are told of it. */
function publishPackage(
  service: StandIn,
  versionCode: number,
  { fault, installMethod }: v.InferOutput<typeof PackageOrder>,
) {
  const file = buildPackage({
    versionCode,
    ...(fault === 'certificate' && { signature: FOREIGN_CERTIFICATE }),
  });
  const path = `/packages/${versionCode}.apk`;
  if (fault !== 'lost') service.files.set(path, file);
  return {
    version: `1.${versionCode}.0`,
    versionCode,
    abi: fault === 'abi' ? 'x86_64' : 'universal',
    url: HOST + path,
    md5: null,
    sha256: fault === 'digest' ? '0'.repeat(64) : createHash('sha256').update(file).digest('hex'),
    signatureSha256: fault === 'offeredCertificate' ? FOREIGN_CERTIFICATE : '',
    sizeBytes: file.length + (fault === 'size' ? 1 : 0),
    // The catalogue's default, which is silent where the television can be.
    installMethod: installMethod === 'silent' ? 'auto' : installMethod,
  };
}
