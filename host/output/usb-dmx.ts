/*
 * Sends DMX frames to Open DMX USB interfaces and lists the candidates. Each call of
 * sendRoutedFrames first settles which route owns which device path, then hands the owners the
 * frames of their universe, and lastly stops the outputs that no route claims any more. The
 * outputs live in a shared map, one per path, and repeat their latest frame on a timer of their
 * own. Closing waits for them and for pending listings; while it lasts, sending and listing are
 * refused.
 */
import { constants } from 'node:fs';
import { access, readdir } from 'node:fs/promises';
import { ownValue } from '../../domain/core/maps';
import type { DmxSendError, DmxSendResult, SentDmxFrame } from '../../domain/output/frame-message';
import type { OutputDevice, OutputRoute, RoutesByUniverse } from '../../domain/records/output';
import { type Clock, systemClock } from '../clock';
import { errorCode, explain } from '../files';
import { type RunCommand, runCommand } from '../run-command';
import type { SerialPortInfo, SerialPorts } from './serial-ports';
import { makeOpenDmxFrame, UsbOutput, type UsbOutputOptions } from './usb-output';
import { listSerialPorts, type PortSources, usbDeviceFromPort } from './usb-ports';

/**
 * Counted from start to start. The waits inside one frame of UsbOutput add up to 1 + 1 + 24 = 26
 * ms, so with this default no pause is left between frames.
 */
const OPEN_DMX_FRAME_INTERVAL_MS = 25;
const OPEN_DMX_RECONNECT_MS = 500;

const SHUTTING_DOWN = 'Open DMX output is shutting down';
const NO_IDENTIFIER = 'USB route has no device identifier';
const ALREADY_ASSIGNED = 'Open DMX USB output is already assigned to another internal universe';

export interface UsbDmxOptions {
  platform?: NodeJS.Platform;
  serialPorts: SerialPorts;
  readFolder?(folder: string): Promise<string[]>;
  /** Rejects when the operator may not read and write the file. */
  testAccess?(path: string): Promise<void>;
  run?: RunCommand;
  clock?: Clock;
  frameInterval?: number;
  reconnectDelay?: number;
}

type UsbDeviceList =
  { ok: true; devices: OutputDevice[]; message: string } | { ok: false; devices: OutputDevice[]; error: string };

/** Drives the Open DMX USB interfaces: each one sends the light of one universe. */
export class UsbDmxController {
  private readonly sources: PortSources;
  private readonly timing: UsbOutputOptions;
  private readonly testAccess: (path: string) => Promise<void>;
  private readonly outputs = new Map<string, UsbOutput>();
  /**
   * Listings still under way. On Windows one may be running a helper program, so closeAll waits
   * for them.
   */
  private readonly listings = new Set<Promise<unknown>>();
  private closing: Promise<void> | null = null;

  constructor(options: UsbDmxOptions) {
    const { serialPorts, clock = systemClock } = options;
    const { frameInterval = OPEN_DMX_FRAME_INTERVAL_MS, reconnectDelay = OPEN_DMX_RECONNECT_MS } = options;
    const { platform = process.platform, readFolder = readdir, run = runCommand } = options;
    this.timing = { serialPorts, clock, frameInterval, reconnectDelay };
    this.sources = { platform, serialPorts, readFolder, run };
    this.testAccess = options.testAccess ?? ((path) => access(path, constants.R_OK | constants.W_OK));
  }

  /** Hands the frames over; the interfaces send them at their own pace. */
  sendRoutedFrames(frames: readonly SentDmxFrame[], routes: RoutesByUniverse): DmxSendResult {
    // An output started now would be dropped from the map by closeAll while its timer goes on, and
    // nothing could stop it.
    if (this.closing) {
      return { ok: false, sent: 0, skipped: 0, enabled: false, errors: [{ message: SHUTTING_DOWN }] };
    }
    const errors: DmxSendError[] = [];
    const fail = (route: OutputRoute, message: string) => errors.push({ routeId: route.id, message });
    let skipped = 0;
    let handedOver = 0;

    // The lowest universe gets an interface, and in it the first route.
    const claims = new Map<string, OutputRoute>();
    // The keys are strings, so they are compared as numbers: universe 2 comes before 10, which a
    // plain sort would reverse.
    for (const universe of Object.keys(routes).sort((a, b) => Number(a) - Number(b))) {
      for (const route of ownValue(routes, universe) ?? []) {
        if (!isUsbRoute(route)) continue;
        const path = devicePath(route);
        if (!path) {
          fail(route, NO_IDENTIFIER);
        } else if (claims.has(path)) {
          skipped += 1;
          fail(route, ALREADY_ASSIGNED);
        } else {
          claims.set(path, route);
          // Starting changes nothing for an output that is already running. It doesn't wait for
          // the port either, so lastError tells of an earlier attempt.
          const output = this.output(path);
          output.start();
          if (output.lastError) fail(route, output.lastError);
        }
      }
    }

    for (const { universe, channels } of frames) {
      for (const route of ownValue(routes, String(universe)) ?? []) {
        const path = isUsbRoute(route) ? devicePath(route) : undefined;
        if (path === '') {
          fail(route, NO_IDENTIFIER);
        } else if (path && claims.get(path) === route) {
          // Only the very route object that claimed the path gets here, so a second route to the
          // same interface can't overwrite its light.
          this.output(path).take(makeOpenDmxFrame(channels));
          handedOver += 1;
        } else {
          skipped += 1;
        }
      }
    }

    // Stopped outputs stay in the map with their last frame, so a route that returns goes on from
    // it, and closeAll can still wait for them.
    for (const [path, output] of this.outputs) if (!claims.has(path)) void output.stop();
    // A claimed interface can go on repeating its frame without a new one, so it counts too: one
    // frame handed over and two claims give 2.
    const sent = Math.max(handedOver, claims.size);
    return { ok: errors.length === 0, sent, skipped, enabled: sent + skipped + errors.length > 0, errors };
  }

  async listDevices(): Promise<UsbDeviceList> {
    if (this.closing) return { ok: false, devices: [], error: SHUTTING_DOWN };
    try {
      const devices = (await this.listPorts()).map(usbDeviceFromPort);
      const found = `Found ${devices.length} Open DMX USB serial interface(s)`;
      return { ok: true, devices, message: devices.length > 0 ? found : 'No Open DMX USB serial interfaces found' };
    } catch (error) {
      return { ok: false, devices: [], error: explain(error) };
    }
  }

  /** The interfaces that the operator may not use. Only Linux keeps them from anybody. */
  async findInaccessibleDevices(): Promise<SerialPortInfo[]> {
    if (this.sources.platform !== 'linux' || this.closing) return [];
    const ports = await this.listPorts();
    // Only a refusal for lack of rights counts. Any other failure, such as a device unplugged
    // since the listing, gives false.
    const refused = await Promise.all(
      ports.map(({ path }) =>
        this.testAccess(path).then(
          () => false,
          (error) => ['EACCES', 'EPERM'].includes(errorCode(error)),
        ),
      ),
    );
    return ports.filter((_, index) => refused[index]);
  }

  /** Done when nothing of this runs in the system any more. The next frame opens the interfaces again. */
  close(): Promise<void> {
    this.closing ??= this.closeAll().finally(() => {
      this.closing = null;
    });
    return this.closing;
  }

  private async closeAll(): Promise<void> {
    // Stopping begins on all outputs at once, before the listings are waited for. A listing may
    // fail, which must not end the closing early, hence allSettled.
    const stopped = [...this.outputs.values()].map((output) => output.stop());
    await Promise.allSettled(this.listings);
    await Promise.all(stopped);
    this.outputs.clear();
  }

  private output(path: string): UsbOutput {
    const output = this.outputs.get(path) ?? new UsbOutput(path, this.timing);
    this.outputs.set(path, output);
    return output;
  }

  private async listPorts(): Promise<SerialPortInfo[]> {
    const listing = listSerialPorts(this.sources);
    this.listings.add(listing);
    try {
      return await listing;
    } finally {
      this.listings.delete(listing);
    }
  }
}

function isUsbRoute({ enabled, protocol }: OutputRoute): boolean {
  return enabled && protocol === 'usb';
}

function devicePath({ usbId, targetHost }: OutputRoute): string {
  // An empty usbId falls through to targetHost; an empty result stands for no identifier.
  return usbId || targetHost || '';
}
