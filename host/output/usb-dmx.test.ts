import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { createSerialPorts, type SerialPortInfo, type SerialPorts } from './serial-ports';
import { settle, TestClock, testFrame, testRoute } from './testing';
import { UsbDmxController, type UsbDmxOptions } from './usb-dmx';
import { makeOpenDmxFrame } from './usb-output';

const ftdi = (path: string): SerialPortInfo => ({ path, manufacturer: 'FTDI', vendorId: '0403', productId: '6001' });

/** Writes down what happens on the ports, with the time. */
function setUp(options: Partial<UsbDmxOptions> = {}) {
  const clock = new TestClock();
  const log: string[] = [];
  const note = (text: string) => log.push(`${clock.now()} ${text}`);
  const broken = new Set<string>();
  const serialPorts: SerialPorts = {
    list: async () => [ftdi('/dev/ttyUSB0'), { path: '/dev/ttyS0' }],
    async open(path, { baudRate, dataBits, stopBits, parity }) {
      if (broken.has(path)) throw new Error(`No such file: ${path}`);
      note(`open ${path} ${baudRate} ${dataBits} ${stopBits} ${parity}`);
      return {
        setBreak: async (on) => void note(on ? 'break' : 'mark'),
        write: async (bytes) => {
          if (broken.has(path)) throw new Error('Input/output error');
          note(`${bytes.length} bytes ${bytes.slice(0, 3)}`);
        },
        close: async () => void note(`close ${path}`),
      };
    },
  };
  const usb = new UsbDmxController({ platform: 'linux', readFolder: async () => [], clock, serialPorts, ...options });
  return { usb, clock, log, broken };
}

const usbRoute = (id: string, usbId: string) => testRoute({ id, protocol: 'usb', usbId });

describe('Open DMX USB output', () => {
  it('repeats the latest frame at its own pace, and stops with its route', async () => {
    const { usb, clock, log } = setUp();
    const routes = { 1: [usbRoute('a', '/dev/ttyUSB0')] };
    expect(usb.sendRoutedFrames([testFrame(1, 7, 8)], routes)).toEqual({
      ok: true,
      sent: 1,
      skipped: 0,
      enabled: true,
      errors: [],
    });
    await clock.advance(30);
    // No frame this time: the interface stays in use.
    expect(usb.sendRoutedFrames([], routes)).toMatchObject({ sent: 1 });
    await clock.advance(26);
    expect(usb.sendRoutedFrames([], { 1: [] })).toMatchObject({ sent: 0, enabled: false });
    await clock.advance(1000);
    expect(log).toEqual([
      '0 open /dev/ttyUSB0 250000 8 2 none',
      '0 break',
      '1 mark',
      '2 513 bytes 0,7,8',
      '26 break',
      '27 mark',
      '28 513 bytes 0,7,8',
      '52 break',
      '53 mark',
      '54 513 bytes 0,7,8',
      '78 close /dev/ttyUSB0',
    ]);
  });

  it('reports an interface that was unplugged until it is back', async () => {
    const { usb, clock, log, broken } = setUp();
    const send = () => usb.sendRoutedFrames([testFrame(1)], { 1: [usbRoute('a', '/dev/ttyUSB0')] });
    send();
    await clock.advance(10);
    broken.add('/dev/ttyUSB0');
    await clock.advance(20);
    expect(send()).toMatchObject({ ok: false, errors: [{ routeId: 'a', message: 'Input/output error' }] });
    await clock.advance(600);
    expect(send().errors).toEqual([{ routeId: 'a', message: 'No such file: /dev/ttyUSB0' }]);
    broken.clear();
    await clock.advance(500);
    expect(send()).toMatchObject({ ok: true, errors: [] });
    expect(log.filter((line) => /open|close/.test(line)).map((line) => line.slice(0, 10))).toEqual([
      '0 open /de',
      '28 close /',
      '1028 open ',
    ]);
  });

  it('gives an interface to the lowest universe', () => {
    const { usb } = setUp();
    const lost = usbRoute('lost', '/dev/ttyUSB0');
    const routes = { 10: [lost], 2: [usbRoute('won', '/dev/ttyUSB0'), usbRoute('nameless', '')] };
    const assigned = 'Open DMX USB output is already assigned to another internal universe';
    const nameless = { routeId: 'nameless', message: 'USB route has no device identifier' };
    expect(usb.sendRoutedFrames([testFrame(10), testFrame(2)], routes)).toEqual({
      ok: false,
      sent: 1,
      skipped: 2,
      enabled: true,
      errors: [nameless, { routeId: 'lost', message: assigned }, nameless],
    });
  });

  it('gives up a write that never ends', async () => {
    const port = { setBreak: async () => {}, write: () => new Promise<void>(() => {}), close: vi.fn(async () => {}) };
    const { usb, clock } = setUp({ serialPorts: { list: async () => [], open: async () => port } });
    const routes = { 1: [usbRoute('a', 'COM3')] };
    usb.sendRoutedFrames([testFrame(1)], routes);
    await clock.advance(1002);
    expect(port.close).toHaveBeenCalledOnce();
    expect(usb.sendRoutedFrames([], routes).errors[0]?.message).toBe('COM3 takes no more data');
  });

  it('says what is missing in a build without the library', async () => {
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
    const serialPorts = createSerialPorts(() => Promise.reject(new Error('No native build')));
    const { usb, clock } = setUp({ serialPorts });
    const routes = { 1: [usbRoute('a', 'COM3')] };
    usb.sendRoutedFrames([testFrame(1)], routes);
    await clock.advance(1);
    expect(usb.sendRoutedFrames([], routes).errors[0]?.message).toMatch(/serialport.* is not available in this build$/);
    expect(await usb.listDevices()).toMatchObject({ ok: true, devices: [] });
  });

  it('closes after listings and frames have ended', async () => {
    let list = (_: SerialPortInfo[]) => {};
    const listed = new Promise<SerialPortInfo[]>((resolve) => {
      list = resolve;
    });
    const { usb, clock, log } = setUp();
    const { usb: slow } = setUp({ serialPorts: { list: () => listed, open: () => Promise.reject() } });
    usb.sendRoutedFrames([testFrame(1)], { 1: [usbRoute('a', '/dev/ttyUSB0')] });
    await clock.advance(5);

    const listing = slow.listDevices();
    const closed = vi.fn();
    void slow.close().then(closed);
    const end = usb.close();
    const message = 'Open DMX output is shutting down';
    expect(usb.sendRoutedFrames([], {})).toMatchObject({ ok: false, errors: [{ message }] });
    expect(await slow.listDevices()).toEqual({ ok: false, devices: [], error: message });
    expect(usb.close()).toBe(end);
    await settle();
    expect(closed).not.toHaveBeenCalled();
    list([]);
    await listing;
    await settle();
    expect(closed).toHaveBeenCalledOnce();

    await clock.advance(100);
    await end;
    expect(log.at(-1)).toBe('26 close /dev/ttyUSB0');
    expect(usb.sendRoutedFrames([], {})).toMatchObject({ ok: true });
  });

  it('writes channels over a pseudo-terminal', async ({ skip }) => {
    const library = createSerialPorts();
    const folder = await mkdtemp(join(tmpdir(), 'kestrane-usb-'));
    const line = join(folder, 'ttyUSB0');
    const socat = spawn('socat', ['-u', `pty,raw,echo=0,link=${line}`, 'stdout']);
    const isMissing = new Promise<boolean>((resolve) => socat.on('error', () => resolve(true)));
    try {
      const isThere = vi.waitFor(() => expect(existsSync(line)).toBe(true), 5000).then(() => false);
      if (await Promise.race([isMissing, isThere])) return skip();

      const received: Buffer[] = [];
      socat.stdout.on('data', (bytes) => received.push(bytes));
      // A pseudo-terminal has no line to hold down.
      const serialPorts: SerialPorts = {
        ...library,
        open: async (...args) => ({ ...(await library.open(...args)), setBreak: async () => {} }),
      };
      const usb = new UsbDmxController({ serialPorts });
      const frame = testFrame(1, 200, 201);
      usb.sendRoutedFrames([frame], { 1: [usbRoute('a', line)] });
      await vi.waitFor(() => expect(Buffer.concat(received).length).toBeGreaterThanOrEqual(2 * 513), 5000);
      expect(Buffer.concat(received).subarray(513, 2 * 513)).toEqual(Buffer.from(makeOpenDmxFrame(frame.channels)));
      await usb.close();
    } finally {
      socat.kill();
      await rm(folder, { recursive: true });
    }
  });
});

describe('listing interfaces', () => {
  it('answers devices that a route can name', async () => {
    const { usb } = setUp();
    const answer = await usb.listDevices();
    expect(answer).toMatchObject({ ok: true, message: 'Found 1 Open DMX USB serial interface(s)' });
    expect(answer.devices).toMatchObject([
      {
        id: 'usb-ttyusb0',
        name: 'FTDI (ttyUSB0)',
        usbId: '/dev/ttyUSB0',
        manufacturer: 'FTDI',
        ports: [{ id: 'usb-ttyusb0-output-1', protocol: 'usb', universe: 1, direction: 'output' }],
      },
    ]);
  });

  const windowsPorts = [
    { Name: 'USB Serial Port (COM4)', Manufacturer: 'FTDI', PNPDeviceID: 'FTDIBUS\\VID_0403' },
    { Name: 'USB Serial Port (com5)', Manufacturer: 'FTDI', PNPDeviceID: 'FTDIBUS\\VID_0403' },
    { Name: 'FTDI without a port', Manufacturer: 'FTDI' },
    { Name: 'Modem (COM6)', Manufacturer: 'Somebody' },
  ];
  it.each<[string, NodeJS.Platform, SerialPortInfo[], string[], string, string[]]>([
    [
      'macOS',
      'darwin',
      [ftdi('/dev/tty.usbserial-A1'), ftdi('/dev/tty.Bluetooth')],
      ['cu.usbserial-A1', 'tty.usbserial-B2', 'cu.usbserial-B2', 'cu.usbmodem3'],
      '',
      ['/dev/cu.usbserial-A1', '/dev/cu.usbserial-B2'],
    ],
    [
      'Linux',
      'linux',
      [ftdi('/dev/ttyACM12'), { path: '/dev/ttyUSB1', vendorId: '1a86' }, { path: '/dev/ttyUSB2', vendorId: '0x0403' }],
      ['ttyUSB3', 'tty.usbserial-dmx'],
      '',
      ['/dev/ttyACM12', '/dev/ttyUSB2', '/dev/tty.usbserial-dmx'],
    ],
    ['Windows', 'win32', [ftdi('COM4')], [], JSON.stringify(windowsPorts), ['COM4', '\\\\.\\COM5']],
    ['Windows, with one port', 'win32', [], [], JSON.stringify(windowsPorts[0]), ['\\\\.\\COM4']],
    ['Windows, when the query says nothing', 'win32', [], [], '', []],
  ])('finds them on %s', async (_, platform, known, folder, output, paths) => {
    const { usb } = setUp({
      platform,
      serialPorts: { list: async () => known, open: () => Promise.reject() },
      readFolder: async () => folder,
      run: async () => ({ status: 0, output, everything: output }),
    });
    expect((await usb.listDevices()).devices.map(({ usbId }) => usbId)).toEqual(paths);
  });

  it('tells which ones the operator may not use', async () => {
    const testAccess = async (path: string) => {
      throw Object.assign(new Error(), { code: path.endsWith('0') ? 'EACCES' : 'ENOENT' });
    };
    const serialPorts: SerialPorts = {
      list: async () => [ftdi('/dev/ttyUSB0'), ftdi('/dev/ttyUSB1')],
      open: () => Promise.reject(),
    };
    const find = (platform: NodeJS.Platform) =>
      setUp({ platform, serialPorts, testAccess }).usb.findInaccessibleDevices();
    expect((await find('linux')).map(({ path }) => path)).toEqual(['/dev/ttyUSB0']);
    expect(await find('darwin')).toEqual([]);
  });
});
