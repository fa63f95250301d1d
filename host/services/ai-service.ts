/*
 * Answers the window's requests about the AI service: reading and changing its settings, drafting
 * a macro and drawing a button image. The handlers share one `config`, which starts as a copy of
 * the stored settings and is replaced by a new object on an update. Both generating requests run
 * inside `withKey`, which decrypts the key, does the work and turns a throw into an `ok: false`
 * answer. Endpoint and model are taken from `config` at each request, so a change counts from the
 * next one on.
 */
import { join } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import { asList, asObject, hasText } from '../../domain/core/read';
import { toText, trimmedText } from '../../domain/core/text';
import { macroAiMessages } from '../../domain/macros/drafts/messages';
import type { MacroAiConfig } from '../bridge/channels';
import type { RequestHandlers } from '../bridge/requests';
import { explain, FileQueue } from '../files';
import { AI_SERVICE_ADDRESS } from '../settings/build';
import { savePrivateConfig } from '../settings/json-config';
import { macroAiDefaults, type ServiceSettings } from '../settings/service-settings';
import type { SecureStorage } from '../shell/types';
import { generatePaletteSvg } from './button-artwork';
import { type HttpClient, safeFetch } from './safe-fetch';

const TIME_LIMIT = 90_000;
/**
 * Shared by two failures: an answer without text content, and text content that does not parse.
 */
const noMacro = 'AI service did not return a JSON macro';

/**
 * The parser's own message is replaced by one the user can understand, and stays reachable as
 * `cause`.
 */
function readJson(text: string, failure: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(failure, { cause: error });
  }
}

interface AiServiceOptions {
  /** The settings as they were stored. */
  stored: ServiceSettings['macroAi'];
  userData: string;
  secureStorage(): Promise<SecureStorage>;
  fetch?: HttpClient;
}

/** The service that drafts macros and draws keys. Its key is stored encrypted and never leaves the host but to it. */
export function aiServiceRequests({ stored, userData, secureStorage, fetch = safeFetch }: AiServiceOptions) {
  const file = join(userData, 'macro-ai.json');
  const queue = new FileQueue();
  let config = { ...stored };

  // Defaults are filled in on reading and not written into `config`, so an emptied field goes on
  // following the default.
  const service = () => ({
    endpoint: toText(config.endpoint) || AI_SERVICE_ADDRESS,
    model: toText(config.model) || macroAiDefaults.model,
  });
  const publicConfig = (): MacroAiConfig => ({ ...service(), hasApiKey: Boolean(config.encryptedApiKey) });

  async function decryptKey(): Promise<string> {
    // An empty key means that none is saved. Secure storage is then not asked for at all.
    if (!config.encryptedApiKey) return '';
    const storage = await secureStorage();
    try {
      return storage.decrypt(config.encryptedApiKey);
    } catch (error) {
      // Only while the storage is available can the saved value be blamed. Otherwise its own error
      // goes on, and the user is not told to enter a key again for nothing.
      if (!storage.available()) throw error;
      throw new Error('The saved API key can not be read any more. Enter it again.', { cause: error });
    }
  }

  /** Services repeat a wrong key in their answer: what goes to the window must not hold it. */
  async function withKey<Answer extends object>(work: (apiKey: string) => Promise<Answer>, failure = '') {
    // Declared outside the `try` so that the `catch` can see it. It is still empty when decrypting
    // fails, and the replacement is then skipped: replacing an empty string would put a '…'
    // between all characters.
    let apiKey = '';
    try {
      apiKey = await decryptKey();
      return { ok: true as const, ...(await work(apiKey)) };
    } catch (error) {
      const reason = explain(error) || failure;
      return { ok: false as const, error: apiKey ? reason.replaceAll(apiKey, '…') : reason };
    }
  }

  async function draftMacro(request: unknown, apiKey: string): Promise<unknown> {
    if (!apiKey) throw new Error('Configure an AI API key before generating a macro');
    const { endpoint, model } = service();
    // One closing slash is dropped, so an endpoint ending in `/v1/` leads to
    // `/v1/chat/completions`. One that already names that path is used as it is.
    const base = endpoint.replace(/\/$/, '');
    const response = await fetch(base.endsWith('/chat/completions') ? base : `${base}/chat/completions`, {
      method: 'POST',
      headers: { authorization: `Bearer ${apiKey}`, 'content-type': 'application/json' },
      body: JSON.stringify({ model, response_format: { type: 'json_object' }, messages: macroAiMessages(request) }),
      timeLimit: TIME_LIMIT,
    });
    // The body is parsed before the status is looked at, because a refusal may carry its reason as
    // JSON. An error page in HTML ends here, with the HTTP status in the message.
    const answer = asObject(
      readJson(await response.text(), `AI service did not return JSON (HTTP ${response.status})`),
    );
    if (!response.ok) {
      const { message } = asObject(answer.error);
      throw new Error(hasText(message) ? message : `AI service returned HTTP ${response.status}`);
    }
    const { content } = asObject(asObject(asList(answer.choices)[0]).message);
    if (typeof content !== 'string') throw new Error(noMacro);
    // Models may wrap JSON in a Markdown code fence although plain JSON was asked for. The fence
    // is cut off at both ends, with or without the word json after it.
    const text = content.replace(/^\s*```(?:json)?\s*/i, '').replace(/\s*```\s*$/, '');
    const reply = readJson(text, noMacro);
    // The macro may come bare or inside a `macro` field; both give the same result. Its content is
    // not checked here, hence the `unknown`.
    return (isRecord(reply) && reply.macro) || reply;
  }

  return {
    getMacroAiConfig: () => ({ ok: true as const, config: publicConfig() }),

    updateMacroAiConfig: {
      refused: () => ({ config: publicConfig() }),
      serve: (_, change) =>
        queue.run(file, async () => {
          const { endpoint, model, apiKey, clearApiKey } = asObject(change);
          try {
            // A field that is null or left out keeps its present value, while an empty string
            // replaces it. The key is dropped only for exactly `true`, not for any truthy value.
            config = {
              ...config,
              endpoint: trimmedText(endpoint ?? config.endpoint).replace(/\/$/, ''),
              model: trimmedText(model ?? config.model),
              ...(clearApiKey === true && { encryptedApiKey: '' }),
            };
            // Handled after the clearing, so a change with both `clearApiKey` and a new key ends
            // with the new key. An empty one leaves `encryptedApiKey` as the step above left it.
            const key = trimmedText(apiKey);
            if (key) config = { ...config, encryptedApiKey: (await secureStorage()).encrypt(key) };
            await savePrivateConfig(file, config);
            return { ok: true as const, config: publicConfig() };
          } catch (error) {
            return { ok: false as const, config: publicConfig(), error: explain(error) };
          }
        }),
    },

    generateMacroWithAi: (_, request) => withKey(async (apiKey) => ({ macro: await draftMacro(request, apiKey) })),

    generatePaletteSvgWithAi: (_, request) =>
      withKey(async (apiKey) => {
        // The prompt goes on as it came, since `generatePaletteSvg` checks its type and length
        // itself.
        const { prompt } = asObject(request);
        return { svg: await generatePaletteSvg({ prompt, config: service(), apiKey, fetch }) };
      }, 'Unable to generate SVG'),
  } satisfies Partial<RequestHandlers>;
}
