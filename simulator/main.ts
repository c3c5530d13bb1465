import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { networkInterfaces } from 'node:os';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';

import { errorText } from '../src/lib/errorText';
import { startSimulator, type SimulatorOptions } from './server';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/** Ends with one sentence that says what is wrong. */
function giveUp(sentence: string, exitCode: 1 | 2): never {
  console.error(sentence);
  process.exit(exitCode);
}

function readOptions(): SimulatorOptions {
  const { values } = readArguments();
  if (values.help) {
    console.log(readFileSync(new URL('help.txt', import.meta.url), 'utf8').trimEnd());
    process.exit(0);
  }
  const port = Number(values.port);
  if (!/^\d+$/.test(values.port) || port > 65_535) giveUp(`'${values.port}' is no port: use 0 to 65535.`, 2);
  return {
    port,
    folder: path.resolve(values.folder),
    pageFolder: path.resolve(values.page),
    ...(values.phones && { phoneHost: networkAddress() }),
  };
}

function networkAddress(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((each) => each ?? []);
  const found = addresses.find(({ family, internal }) => family === 'IPv4' && !internal);
  return found?.address ?? giveUp('This machine has no address on a network that a phone could reach.', 1);
}

function readArguments() {
  try {
    return parseArgs({
      options: {
        port: { type: 'string', default: '8420' },
        folder: { type: 'string', default: path.join(root, '.simulator') },
        page: { type: 'string', default: path.join(root, 'dist', 'web') },
        phones: { type: 'boolean', default: false },
        help: { type: 'boolean', default: false },
      },
    });
  } catch (error) {
    // The rest of the text explains how to escape a dash.
    return giveUp(`${errorText(error).split('. ')[0]}. See --help.`, 2);
  }
}

const options = readOptions();
if (!existsSync(path.join(options.pageFolder, 'index.html'))) {
  giveUp(`There is no player's page in ${options.pageFolder}: 'npm start' builds one in dist/web.`, 1);
}
const onDiskLost = () =>
  giveUp(
    `Somebody has deleted the television's disk ${options.folder}, or a folder that it needs: start again.`,
    1,
  );
const simulator = await startSimulator({ ...options, onDiskLost }).catch((error: unknown) => {
  const isTaken = error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';
  const reason = isTaken
    ? `Port ${options.port} is taken: stop what uses it, or choose another with --port.`
    : `The simulator could not start: ${errorText(error)}`;
  return giveUp(reason, 1);
});

console.log(`
  Player      ${simulator.address}
  Dashboard   ${simulator.address}dashboard   (takes the code that the player shows)

The television's disk is ${options.folder}
Stop with Ctrl-C.`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void simulator.close().then(() => process.exit(0)));
}
