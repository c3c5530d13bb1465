/*
 * Serves the page at `/updates` and carries out what its form posts. A GET renders the page from
 * the device's present state. With any other method the form body is checked against a schema, and
 * an accepted order changes the device or its installer, or offers the screens a package. The
 * redirect that follows leads the browser back to a GET, which shows the new state. A package
 * order builds its file first and derives the offer from it, so that a fault falsifies one chosen
 * detail while the rest stays true.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

import * as v from 'valibot';

import type { DeviceProcess } from '../device';
import { buildPackage, INSTALLER_MOODS, type InstallerMood } from '../device/native/PackageInstaller';
import { failure } from '../service/answers';
import type { StandIn } from '../service/StandIn';

const HOST = 'https://media.quenvaris.com';
/**
 * 64 hex digits, the form of a SHA-256. It serves either as the file's own signature or as the one
 * announced for it, depending on the fault.
 */
const FOREIGN_CERTIFICATE = 'b6'.repeat(32);

const MOOD_LABELS: Record<InstallerMood, string> = {
  accepts: 'aceita',
  refuses: 'recusa',
  hangs: 'não responde',
  'does nothing': 'não faz nada',
};

/** What the person at the page of updates can have done. */
const OrderSchema = v.variant('order', [
  v.object({ order: v.literal('logic'), start: v.picklist(['works', 'fails']) }),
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
  // A 303 makes the browser come back with a GET, so reloading the page doesn't post the order
  // again.
  return new Response(null, { status: 303, headers: { location: '/updates' } });
}

function showPage({ facts, installer }: DeviceProcess): Response {
  const moods = INSTALLER_MOODS.map(
    (mood) =>
      `<option value="${mood}"${mood === installer.mood ? ' selected' : ''}>${MOOD_LABELS[mood]}</option>`,
  );
  // A string pattern replaces its first match only, so each placeholder counts just where it first
  // stands in the page.
  const page = readFileSync(new URL('updates.html', import.meta.url), 'utf8')
    .replace('LOGIC', facts.build.logicVersion ?? '')
    .replace('PACKAGE', facts.build.nativeVersion ?? '')
    .replace('MOODS', moods.join(''));
  return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } });
}

function carryOut(device: DeviceProcess, standIn: StandIn, order: Order): void {
  switch (order.order) {
    case 'logic':
      device.logic.offer({ canStart: order.start === 'works' });
      return;
    case 'installer':
      device.installer.mood = order.mood;
      return;
    case 'package': {
      // One above the installed version, so that it is an upgrade: 7 gives 8. While the installed
      // version stays the same, another order reuses the number and its path.
      const data = offerPackage(standIn, device.installer.capabilities().currentVersionCode + 1, order);
      for (const { tvId } of standIn.screens.all())
        standIn.send(tvId, { type: 'native_update_available', data });
    }
  }
}

/** Puts a package on the server; gives what the screens are told of it. */
function offerPackage(
  standIn: StandIn,
  versionCode: number,
  { fault, installMethod }: Extract<Order, { order: 'package' }>,
) {
  const file = buildPackage({
    versionCode,
    ...(fault === 'certificate' && { signature: FOREIGN_CERTIFICATE }),
  });
  const path = `/packages/${versionCode}.apk`;
  // An earlier order may have left a file under this same path, and it has to go for the package
  // to be missing.
  if (fault === 'lost') standIn.packages.delete(path);
  else standIn.packages.set(path, file);
  // The digest is taken from the file as built, so it also matches one with the foreign signature.
  // A size fault announces one byte too many: 1001 for a file of 1000.
  return {
    version: `1.${versionCode}.0`,
    versionCode,
    abi: fault === 'abi' ? 'x86_64' : 'universal',
    url: HOST + path,
    sha256: fault === 'digest' ? '0'.repeat(64) : createHash('sha256').update(file).digest('hex'),
    signatureSha256: fault === 'offeredCertificate' ? FOREIGN_CERTIFICATE : '',
    sizeBytes: file.length + (fault === 'size' ? 1 : 0),
    installMethod,
  };
}
