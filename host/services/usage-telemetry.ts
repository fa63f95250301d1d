/*
 * Appends usage events to a JSON file and posts them in batches, oldest first. Reading and
 * changing the file go through `turns`, but the request runs outside it, so new events can be
 * queued during a slow sending. A batch leaves the file only after a successful answer, and a
 * failed sending changes nothing.
 */
import { randomUUID } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import os from 'node:os';
import { join } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import { FileQueue } from '../files';
import { savePrivateConfig } from '../settings/json-config';
import { type HttpClient, safeFetch } from './safe-fetch';

export interface UsageEvent {
  id: string;
  eventType: 'launch' | 'quit';
  occurredAt: string;
  platform: string;
  operatingSystem: string;
  cpuModel: string;
  cpuCores: number;
  memoryTotalBytes: number;
  appVersion: string;
}

interface UsageOptions {
  userData: string;
  appVersion: string;
  baseAddress: string;
  fetch?: HttpClient;
  now?: () => Date;
}

const QUEUE_FILE = 'usage-telemetry-queue.json';
/**
 * Beyond this the oldest events are dropped, so a long time without a network cannot make the file
 * grow without end.
 */
const MAX_QUEUED_EVENTS = 200;
const BATCH_SIZE = 25;

/**
 * Counts starts and ends of the application. Events wait in a file until the maker's service has taken them, so that no
 * missing network holds up a start or a quit.
 */
export function createUsageTelemetry({
  userData,
  appVersion,
  baseAddress,
  fetch = safeFetch,
  now = () => new Date(),
}: UsageOptions) {
  const file = join(userData, QUEUE_FILE);
  const endpoint = `${baseAddress.replace(/\/+$/, '')}/telemetry/events`;
  // A quit soon after the start must not write over what the start's sending just read.
  const turns = new FileQueue();
  // Reads the file anew within its turn, so an edit works on what is stored now and not on an
  // earlier copy. Returns the list as written, after trimming.
  const change = (edit: (events: UsageEvent[]) => UsageEvent[]) =>
    turns.run(file, async () => {
      const events = edit(await readQueue(file)).slice(-MAX_QUEUED_EVENTS);
      await writeQueue(file, events);
      return events;
    });

  async function queue(eventType: UsageEvent['eventType']): Promise<UsageEvent> {
    const event = { id: randomUUID(), eventType, occurredAt: now().toISOString(), ...machine(), appVersion };
    await change((events) => [...events, event]);
    return event;
  }

  async function flush(timeLimit = 1500): Promise<{ sent: number; queued: number }> {
    const waiting = await turns.run(file, () => readQueue(file));
    const kept = { sent: 0, queued: waiting.length };
    if (waiting.length === 0) return kept;
    const batch = waiting.slice(0, BATCH_SIZE);
    try {
      const response = await fetch(endpoint, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ events: batch }),
        timeLimit,
      });
      if (!response.ok) return kept;
      const sent = new Set(batch.map(({ id }) => id));
      // Removes by id, not by position, because events may have been added or trimmed while the
      // request ran. With 1 sent and 1 added meanwhile, 1 stays.
      const rest = await change((events) => events.filter(({ id }) => !sent.has(id)));
      return { sent: batch.length, queued: rest.length };
    } catch {
      // Also reached when the file cannot be rewritten after a successful sending. The events then
      // stay and go out again under the same ids.
      return kept;
    }
  }

  return {
    queue,
    flush,
    async recordAndFlush(eventType: UsageEvent['eventType'], timeLimit?: number) {
      // An event that cannot be stored is given up, so that those already waiting are still sent.
      await queue(eventType).catch(() => {});
      return flush(timeLimit);
    },
  };
}

function machine() {
  const cpus = os.cpus();
  return {
    platform: process.platform,
    operatingSystem: `${os.type()} ${os.release()} (${os.arch()})`,
    cpuModel: cpus[0]?.model.trim().slice(0, 180) || 'Unknown',
    cpuCores: Math.max(1, cpus.length),
    memoryTotalBytes: os.totalmem(),
  };
}

async function readQueue(file: string): Promise<UsageEvent[]> {
  try {
    const stored: unknown = JSON.parse(await readFile(file, 'utf8'));
    return Array.isArray(stored) ? stored.filter(isQueuedEvent).slice(-MAX_QUEUED_EVENTS) : [];
  } catch {
    // A missing or damaged file counts as an empty queue, and the next change writes a new one.
    return [];
  }
}

/**
 * Checks just the two fields that the queue relies on; the others are passed on as they were
 * stored.
 */
function isQueuedEvent(value: unknown): value is UsageEvent {
  return isRecord(value) && typeof value.id === 'string' && ['launch', 'quit'].includes(String(value.eventType));
}

async function writeQueue(file: string, events: UsageEvent[]): Promise<void> {
  // Written beside the target and then renamed, so a crash in the middle of writing leaves the old
  // queue whole.
  const temporary = `${file}.tmp`;
  await savePrivateConfig(temporary, events);
  await rename(temporary, file);
}
