import type { DeviceFacts } from '../../../src/platform/browser/protocol';

interface ShellAnswer {
  success: boolean;
  output: string;
  exitCode: number;
  error?: string;
}

/** The simulated television's shell. It runs nothing: what isn't in the table has no answer. */
export function answerShell(command: string, { hardware, build }: DeviceFacts): ShellAnswer {
  const minutesUp = Math.round((Date.now() - Date.parse(hardware.startedAt)) / 60_000);
  const answers = new Map([
    ['getprop ro.product.brand', hardware.brand],
    ['getprop ro.product.model', hardware.model],
    ['getprop ro.build.version.release', hardware.osVersion],
    ['uptime', `up ${minutesUp} min, load average: 0.42, 0.40, 0.38`],
    [
      'df /data',
      'Filesystem 1K-blocks Used Available Use% Mounted on\n/data 8388608 2097152 6291456 25% /data',
    ],
    ['ps', 'USER PID NAME\nu0_a42 2001 com.quenvaris.app'],
    ['ip addr', 'eth0: inet 192.0.2.10/24'],
    ['pm list packages', 'package:com.quenvaris.app'],
    [
      'dumpsys package com.quenvaris.app',
      `versionName=${build.nativeVersion} versionCode=${build.nativeBuild}`,
    ],
    ['wm size', 'Physical size: 1920x1080'],
  ]);
  const output = answers.get(command.trim().replace(/\s+/g, ' '));
  if (output != null) return { success: true, output, exitCode: 0 };
  const error = `The simulated television has no answer to: ${command}`;
  return { success: false, output: '', exitCode: 127, error };
}
