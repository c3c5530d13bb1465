import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';

/**
 * Keeps other simulators away from a folder until the returned function is called. A socket stands for it, which falls
 * silent with its process: a file would go on refusing after a simulator was killed.
 */
export async function holdFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true });
  const name = createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16);
  // Not in the folder itself: the system takes only short paths for a socket.
  const socket = path.join(tmpdir(), `simulated-television-${name}`);
  if (await isAnswered(socket)) {
    throw new Error(
      `another one plays the television in ${folder}. Stop it, or choose another with --folder.`,
    );
  }

  rmSync(socket, { force: true });
  const holder = createServer((asking) => asking.destroy()).unref();
  await new Promise<void>((resolve, reject) => holder.once('error', reject).listen(socket, resolve));
  return () => void holder.close();
}

function isAnswered(socket: string): Promise<boolean> {
  return new Promise((resolve) => {
    const question = connect(socket, () => {
      question.destroy();
      resolve(true);
    });
    question.on('error', () => resolve(false));
  });
}
