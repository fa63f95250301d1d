import type * as SerialPortLibrary from 'serialport';

/** What is known of a serial port; only its path always. */
export interface SerialPortInfo {
  path: string;
  name?: string;
  friendlyName?: string;
  manufacturer?: string;
  serialNumber?: string;
  pnpId?: string;
  vendorId?: string;
  productId?: string;
}

export interface SerialSettings {
  baudRate: number;
  dataBits: 8;
  stopBits: 1 | 2;
  parity: 'none';
}

export interface OpenSerialPort {
  /** Holds the line down, or lets it go. */
  setBreak(on: boolean): Promise<void>;
  /** Done when the system has taken the bytes. Closing the port rejects what still waits. */
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export interface SerialPorts {
  list(): Promise<SerialPortInfo[]>;
  open(path: string, settings: SerialSettings): Promise<OpenSerialPort>;
}

/** The ports of this computer. Their library is loaded when somebody asks for one: few operators do. */
export function createSerialPorts(
  load: () => Promise<typeof SerialPortLibrary> = () => import('serialport'),
): SerialPorts {
  let loading: ReturnType<typeof load> | undefined;
  const binding = async () => {
    loading ??= load().catch((error) => {
      console.warn('The serial ports are out of reach:', error);
      throw new Error('The serial-port library "serialport" is not available in this build');
    });
    return (await loading).SerialPort.binding;
  };
  return {
    list: async () => (await binding()).list(),
    async open(path, settings) {
      const port = await (await binding()).open({ path, ...settings });
      return {
        setBreak: (on) => port.set({ brk: on, dtr: true, rts: true, cts: false, dsr: false }),
        write: (bytes) => port.write(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)),
        close: () => port.close(),
      };
    },
  };
}
