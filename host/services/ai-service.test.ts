/*
 * Tests the AI settings, the drafting of macros and the drawing of key pictures against a local
 * test service that hands out prepared answers and records what it was asked. Each test gets a
 * fresh folder and service, so asked[0] is its own first request. For tests that need a key,
 * withKey builds the request handlers and saves a configuration through them. The picture tests
 * call generatePaletteSvg directly and need no saved settings.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { macroAiDefaults } from '../settings/service-settings';
import { openSecureStorage } from '../shell/secure-storage';
import type { ShellWindow } from '../shell/types';
import { aiServiceRequests } from './ai-service';
import { generatePaletteSvg } from './button-artwork';
import { safeFetch } from './safe-fetch';
import { type AiAnswer, artworkAnswer, chatAnswer, TestAiService } from './test-ai-service';

const KEY = 'secret-key-1';
const nobody = {} as ShellWindow;
/**
 * Finds no stored secret and drops what is written; the tests still expect a key to be accepted
 * with it.
 */
const keyring = { read: async () => null, write: () => {} };

let folder: string;
let service: TestAiService;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kestrane-ai-'));
  service = await new TestAiService().start();
});
afterEach(() => {
  service.close();
  rmSync(folder, { recursive: true });
});

async function withKey(fetch = safeFetch) {
  const storage = await openSecureStorage(keyring);
  const options = { stored: macroAiDefaults, userData: folder, secureStorage: async () => storage, fetch };
  const requests = aiServiceRequests(options);
  const change = (update: object) => requests.updateMacroAiConfig.serve(nobody, update);
  // The first settings test expects the blanks and the final slash to be gone from what is saved.
  const saved = await change({ endpoint: `${service.address}/ `, model: ' house ', apiKey: ` ${KEY} ` });
  const draft = (request: object = { prompt: 'x' }) => requests.generateMacroWithAi(nobody, request as never);
  return { requests, change, saved, draft };
}

describe('the settings', () => {
  it('keep the key encrypted in a file of their own, and never show it', async () => {
    const { change, saved, requests } = await withKey();
    const known = { endpoint: service.address, model: 'house', hasApiKey: true };
    expect(saved).toEqual({ ok: true, config: known });
    const file = join(folder, 'macro-ai.json');
    expect(readFileSync(file, 'utf8')).not.toContain(KEY);
    // The mask drops the file type bits from the mode; 0o600 lets only the owner read and write.
    expect(statSync(file).mode & 0o777).toBe(0o600);

    expect(await change({ model: 'other' })).toMatchObject({ config: { ...known, model: 'other' } });
    // A new key wins over the wish to clear the old one.
    expect(await change({ clearApiKey: true, apiKey: 'new' })).toMatchObject({ config: { hasApiKey: true } });
    // Empty texts bring back the default endpoint and model, and without a new key the clearing
    // takes effect.
    expect(await change({ clearApiKey: true, endpoint: '', model: '' })).toMatchObject({
      config: { endpoint: expect.stringMatching(/^https:.*\/v1$/), model: 'gpt-5-mini', hasApiKey: false },
    });
    expect(requests.getMacroAiConfig().config.hasApiKey).toBe(false);
  });

  it('take no key where there is no safe place for it', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // A keyring that can't be read makes the storage unavailable; the update then answers with an
    // error and the settings instead of rejecting.
    const storage = await openSecureStorage({ read: () => Promise.reject(new Error('none')), write: () => {} });
    const requests = aiServiceRequests({
      ...{ stored: macroAiDefaults, userData: folder },
      secureStorage: async () => storage,
    });
    expect(await requests.updateMacroAiConfig.serve(nobody, { apiKey: KEY })).toMatchObject({
      ok: false,
      error: 'Secure credential storage is unavailable on this computer',
      config: { hasApiKey: false },
    });
    expect(await requests.generateMacroWithAi(nobody, {})).toEqual({
      ok: false,
      error: 'Configure an AI API key before generating a macro',
    });
  });
});

describe('a macro', () => {
  it('is asked for with the rules, the request and the key', async () => {
    const { draft } = await withKey();
    // Both shapes must work: JSON in a Markdown fence with the macro under its own field, and the
    // bare macro as the whole answer. The answers are used in order.
    service.answers = [chatAnswer('```JSON\n{"macro": {"name": "A"}}\n```'), chatAnswer({ name: 'B' })];
    expect(await draft()).toEqual({ ok: true, macro: { name: 'A' } });
    expect(await draft()).toEqual({ ok: true, macro: { name: 'B' } });
    expect(service.asked[0]).toMatchObject({
      path: '/v1/chat/completions',
      authorization: `Bearer ${KEY}`,
      body: {
        model: 'house',
        response_format: { type: 'json_object' },
        messages: [{ role: 'system' }, { role: 'user', content: 'x' }],
      },
    });
  });

  // The first case echoes the key in the service's message, and the expected text has it blanked
  // out. The last one answers after 500 ms, past the 200 ms limit set below.
  test.each<[AiAnswer, string]>([
    [{ status: 401, body: { error: { message: `Wrong key ${KEY}.` } } }, 'Wrong key ….'],
    [{ status: 503, body: {} }, 'AI service returned HTTP 503'],
    [{ status: 502, body: '<html>' }, 'AI service did not return JSON (HTTP 502)'],
    [{ body: { choices: [] } }, 'AI service did not return a JSON macro'],
    [chatAnswer('Sorry, I can not.'), 'AI service did not return a JSON macro'],
    [{ body: {}, after: 500 }, 'The server took too long to answer.'],
  ])('is not made of %j', async (answer, error) => {
    const { draft } = await withKey((address, options) => safeFetch(address, { ...options, timeLimit: 200 }));
    service.answers = [answer];
    expect(await draft()).toEqual({ ok: false, error });
  });
});

describe('the picture of a key', () => {
  const config = { endpoint: 'https://ai.example/v1/chat/completions', model: 'house' };
  const draw = (prompt: unknown, endpoint = config.endpoint) =>
    generatePaletteSvg({
      ...{ prompt, apiKey: KEY, config: { ...config, endpoint } },
      fetch: (address, options) => {
        // The picture is asked for at /responses, beside the configured /chat/completions. Since
        // the endpoint has to be HTTPS, the address is checked here and the request then sent to
        // the local service.
        expect([address, options?.redirect]).toEqual(['https://ai.example/v1/responses', 'error']);
        return safeFetch(`${service.address}/responses`, options);
      },
    });

  it('is put together from the texts of the answer', async () => {
    service.answers = [artworkAnswer('<svg>', '</svg> ')];
    // The texts are joined with a line break and the blank at the end is trimmed; the prompt loses
    // its blanks too.
    expect(await draw(' arrows ')).toBe('<svg>\n</svg>');
    expect(service.asked[0]?.body).toMatchObject({ input: 'arrows', store: false, max_output_tokens: 6000 });
    // The limit is inclusive: 131,072 characters (128 × 1024) pass, one more fails, and so does an
    // answer without texts.
    service.answers = [artworkAnswer('x'.repeat(131_072)), artworkAnswer('x'.repeat(131_073)), artworkAnswer()];
    expect(await draw('x')).toHaveLength(131_072);
    await expect(draw('x')).rejects.toThrow('did not return a usable SVG');
    await expect(draw('x')).rejects.toThrow('did not return a usable SVG');
    service.answers = [{ body: { status: 'incomplete' } }, { status: 429, body: {} }, { status: 307, body: '' }];
    await expect(draw('x')).rejects.toThrow('The generated image was incomplete.');
    await expect(draw('x')).rejects.toThrow('AI generation failed (HTTP 429).');
    await expect(draw('x')).rejects.toThrow('HTTP redirects are not allowed for this request.');
  });

  it('is not asked for without words, or where others could listen', async () => {
    // Blank, one character over the limit, and not a text at all.
    for (const prompt of ['  ', 'x'.repeat(2001), 7]) {
      await expect(draw(prompt)).rejects.toThrow('Enter a prompt of 1–2000 characters.');
    }
    await expect(draw('x', 'http://ai.example/v1')).rejects.toThrow('requires an HTTPS endpoint');
    // The refusals have to come before any request leaves.
    expect(service.asked).toEqual([]);
  });
});
