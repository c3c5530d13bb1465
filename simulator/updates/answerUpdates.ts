import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

import * as v from 'valibot';

import type { DeviceProcess } from '../device';
import { buildPackage, INSTALLER_MOODS, type InstallerMood } from '../device/native/PackageInstaller';
import { failure } from '../service/answers';
import type { StandIn } from '../service/StandIn';

const PACKAGES = 'https://media.quenvaris.com/packages/';
const FOREIGN_CERTIFICATE = 'b6'.repeat(32);

const MOOD_LABELS: Record<InstallerMood, string> = {
  accepts: 'aceita',
  refuses: 'recusa',
  hangs: 'não responde',
  'does nothing': 'não faz nada',
};

/** What the person at the page of updates can have done. */
const OrderSchema = v.variant('order', [
  v.object({ order: v.literal('logic'), isBroken: v.optional(v.string()) }),
  v.object({
    order: v.literal('package'),
    installMethod: v.picklist(['silent', 'assisted']),
    fault: v.picklist(['none', 'size', 'digest', 'offeredCertificate', 'certificate', 'abi', 'lost']),
  }),
  v.object({ order: v.literal('installer'), mood: v.picklist(INSTALLER_MOODS) }),
]);
type Order = v.InferOutput<typeof OrderSchema>;

/** Answers for `/updates`, where one offers the television new logic and new packages, and chooses what goes wrong. */
export async function answerUpdates(
  device: DeviceProcess,
  standIn: StandIn,
  request: Request,
): Promise<Response> {
  if (request.method === 'GET') return showPage(device);
  const checked = v.safeParse(OrderSchema, Object.fromEntries(new URLSearchParams(await request.text())));
  if (!checked.success) return failure(400);
  carryOut(device, standIn, checked.output);
  return new Response(null, { status: 303, headers: { location: '/updates' } });
}

/** Answers with the package that an address of `offerPackage` names; null for every other address. */
export function answerPackage({ pathname }: URL): Response | null {
  const [, versionCode, foreign] = /\/packages\/(\d+)(-foreign)?\.apk$/.exec(pathname) ?? [];
  if (versionCode === undefined) return null;
  return new Response(new Uint8Array(samplePackage(Number(versionCode), foreign !== undefined)), {
    headers: { 'content-type': 'application/vnd.android.package-archive' },
  });
}

const samplePackage = (versionCode: number, isForeign: boolean) =>
  buildPackage({ versionCode, ...(isForeign && { signature: FOREIGN_CERTIFICATE }) });

function showPage({ facts, installer }: DeviceProcess): Response {
  const moods = INSTALLER_MOODS.map(
    (mood) =>
      `<option value="${mood}"${mood === installer.mood ? ' selected' : ''}>${MOOD_LABELS[mood]}</option>`,
  );
  const page = readFileSync(new URL('updates.html', import.meta.url), 'utf8')
    .replace('LOGIC', facts.build.logicVersion ?? '')
    .replace('PACKAGE', facts.build.nativeVersion ?? '')
    .replace('MOODS', moods.join(''));
  return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } });
}

function carryOut(device: DeviceProcess, standIn: StandIn, order: Order): void {
  switch (order.order) {
    case 'logic':
      device.logic.offer({ canStart: order.isBroken === undefined });
      return;
    case 'installer':
      device.installer.mood = order.mood;
      return;
    case 'package': {
      const data = offerPackage(device.installer.capabilities().currentVersionCode + 1, order);
      for (const { tvId } of standIn.screens.all())
        standIn.send(tvId, { type: 'native_update_available', data });
    }
  }
}

function offerPackage(versionCode: number, { fault, installMethod }: Extract<Order, { order: 'package' }>) {
  const isForeign = fault === 'certificate';
  const name = fault === 'lost' ? 'lost' : `${versionCode}${isForeign ? '-foreign' : ''}`;
  const file = samplePackage(versionCode, isForeign);
  const digest = createHash('sha256').update(file).digest('hex');
  return {
    version: `1.${versionCode}.0`,
    versionCode,
    abi: fault === 'abi' ? 'x86_64' : 'universal',
    url: `${PACKAGES}${name}.apk`,
    sha256: fault === 'digest' ? '0'.repeat(64) : digest,
    signatureSha256: fault === 'offeredCertificate' ? FOREIGN_CERTIFICATE : '',
    sizeBytes: file.length + (fault === 'size' ? 1 : 0),
    installMethod,
  };
}
