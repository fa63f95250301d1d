import { spawnSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CommandResult, RunCommand } from '../run-command';
import { FakeDesktop } from '../shell/fake-desktop';
import script from './linux-dmx-permissions.sh?raw';
import type { SerialPortInfo } from './serial-ports';
import { checkLinuxDmxPermissions, linuxDmxUdevIdentity } from './usb-access';

const port = (path: string, serialNumber = 'A1'): SerialPortInfo => ({
  path,
  vendorId: '0x403',
  productId: '6001',
  serialNumber,
});

it.each([
  [port('/dev/ttyUSB0'), '0403 6001 A1'],
  [{ ...port('/dev/ttyUSB0', 'A 1'), vendorId: '0X0403' }, '0403 6001 '],
  [{ ...port('/dev/ttyUSB0', 'x'.repeat(65)), productId: 'ABCD' }, '0403 abcd '],
  [{ path: '/dev/ttyUSB0' }, undefined],
  [{ ...port('/dev/ttyUSB0'), productId: '60011' }, undefined],
])('knows %o as %s', (info, identity) => {
  const found = linuxDmxUdevIdentity(info);
  expect(found && Object.values(found).join(' ')).toBe(identity);
});

describe('the offer of access', () => {
  /** What the operator saw and chose, and what ran. */
  async function check(
    found: SerialPortInfo[][],
    { buttons = [] as string[], result = {}, platform = 'linux' as NodeJS.Platform } = {},
  ) {
    const shell = new FakeDesktop();
    shell.buttons.push(...buttons);
    const owner = await shell.openWindow({
      id: 'a',
      title: '',
      query: {},
      bounds: { x: 0, y: 0, width: 1, height: 1 },
    });
    const run = vi.fn<RunCommand>(
      async (): Promise<CommandResult> => ({ status: 0, output: '', everything: '', ...result }),
    );
    const light = { findInaccessibleUsbDevices: async () => found.shift() ?? [] };
    await checkLinuxDmxPermissions(owner, { shell, light, run, platform, isShuttingDown: () => false });
    return { boxes: shell.messageBoxes.map(({ options }) => options), run };
  }

  it('installs a rule for exactly the interfaces found', async () => {
    const ports = [port('/dev/ttyUSB0'), port('/dev/ttyUSB1'), port('/dev/ttyUSB2', 'B/2'), { path: '/dev/ttyUSB3' }];
    const { boxes, run } = await check([ports, []], { buttons: ['Set Up Access'] });
    expect(run.mock.calls).toEqual([
      ['pkexec', ['/bin/sh', '-c', script, 'kestrane-dmx-permissions', '0403', '6001', 'A1', '0403', '6001', '']],
    ]);
    expect(boxes[0]).toMatchObject({ title: 'USB DMX Access', buttons: ['Set Up Access', 'Later'], defaultId: 0 });
    expect(boxes[0]?.detail).toMatch(
      /^\/dev\/ttyUSB0, \/dev\/ttyUSB1, \/dev\/ttyUSB2, \/dev\/ttyUSB3\n\nSet up access/,
    );
    expect(boxes.slice(1).map(({ message }) => message)).toEqual(['USB DMX access is ready.']);
  });

  it.each<[string, SerialPortInfo[][], Parameters<typeof check>[1], string[]]>([
    ['nothing is out of reach', [], {}, []],
    ['the system is another one', [[port('/dev/a')]], { platform: 'darwin' }, []],
    ['the operator closes the box', [[port('/dev/a')]], {}, ['Kestrane found a USB DMX interface it cannot access.']],
    [
      'an interface does not say what it is',
      [[{ path: '/dev/a' }]],
      {},
      ['Kestrane could not identify the connected USB DMX interface well enough to set up access safely.'],
    ],
    [
      'the operator has no password',
      [[port('/dev/a')]],
      { buttons: ['Set Up Access'], result: { status: 126, everything: 'dismissed' } },
      ['Kestrane found a USB DMX interface it cannot access.'],
    ],
    [
      'the interface must be plugged in again',
      [[port('/dev/a')], [port('/dev/a')]],
      { buttons: ['Set Up Access'] },
      [
        'Kestrane found a USB DMX interface it cannot access.',
        'The permission rule was installed. Reconnect the USB DMX interface to apply it.',
      ],
    ],
  ])('knows what to say when %s', async (_, found, options, messages) => {
    const { boxes } = await check(found, options);
    expect(boxes.map(({ message }) => message)).toEqual(messages);
  });

  it.each([
    [{ status: 1 }, 'Permission setup exited with status 1'],
    [{ status: 1, everything: ' No rules here\n' }, 'No rules here'],
    [{ status: null, error: 'spawn pkexec ENOENT' }, 'spawn pkexec ENOENT'],
  ])('explains the failure %o', async (result, reason) => {
    const { boxes } = await check([[port('/dev/a')]], { buttons: ['Set Up Access'], result });
    const advice = 'You can still configure serial-device permissions for your Linux distribution manually.';
    expect(boxes[1]).toMatchObject({ type: 'error', detail: `${reason}\n\n${advice}` });
  });
});

describe.skipIf(process.platform === 'win32')('the helper script', () => {
  let folder: string;
  const rules = () => readFile(join(folder, 'rules.d/70-kestrane-dmx.rules'), 'utf8').catch(() => '');
  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'kestrane-rules-'));
    await writeFile(join(folder, 'udevadm'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  });
  afterEach(() => rm(folder, { recursive: true }));

  function run(...values: string[]) {
    const here = script.replace('/etc/udev', folder).replace('PATH=', `PATH=${folder}:`);
    return spawnSync('/bin/sh', ['-c', here, 'kestrane-dmx-permissions', ...values], { encoding: 'utf8' });
  }

  it('adds what is missing and keeps the rest', async () => {
    expect(run('0403', '6001', 'A1')).toMatchObject({ status: 0, stderr: '' });
    expect(run('0403', '6001', '', '0403', '6001', 'A1').status).toBe(0);
    const device = 'SUBSYSTEM=="tty", ATTRS{idVendor}=="0403", ATTRS{idProduct}=="6001"';
    expect(await rules()).toBe(`${device}, ENV{ID_SERIAL_SHORT}=="A1", TAG+="uaccess"\n${device}, TAG+="uaccess"\n`);
  });

  it.each([
    [[]],
    [['0403', '6001']],
    [['403', '6001', '']],
    [['040g', '6001', '']],
    [['0403', '6001', 'A1', '0403', '6001', 'A", RUN+="/bin/sh']],
    [['0403', '6001', 'A\nB']],
    [['0403', '6001', '$(id)']],
    [['0403', '6001', 'x'.repeat(65)]],
  ])('writes nothing for %j', async (values) => {
    const { status, stderr } = run(...values);
    expect(status).toBe(1);
    expect(stderr).not.toBe('');
    expect(await rules()).toBe('');
  });
});
