import { join } from 'node:path';
import { loadJsonConfig } from './json-config';

// The settings of the network services, each in a private file of its own. The service writes it back with
// `savePrivateConfig`.

const controlApi = {
  enabled: false,
  port: 31889,
  lanEnabled: false,
  tokenHash: '',
  scopes: ['state:read', 'playback:control', 'programmer:control', 'show:write', 'macro:run', 'macro:write'],
};

export const oscDefaults = {
  enabled: false,
  port: 9000,
  queryPort: 5678,
  lanEnabled: false,
  oscQueryEnabled: true,
  oscQueryBroadcast: false,
};

/** Without an endpoint of its own the service's default address counts. */
export const macroAiDefaults = { endpoint: '', model: 'gpt-5-mini', encryptedApiKey: '' };

const gdtfShare = { username: '', encryptedPassword: '' };

export type ServiceSettings = ReturnType<typeof loadServiceSettings>;

export function loadServiceSettings(userData: string) {
  return {
    controlApi: loadJsonConfig(join(userData, 'control-api.json'), controlApi),
    osc: loadJsonConfig(join(userData, 'osc.json'), oscDefaults),
    macroAi: loadJsonConfig(join(userData, 'macro-ai.json'), macroAiDefaults),
    gdtfShare: loadJsonConfig(join(userData, 'gdtf-share.json'), gdtfShare),
  };
}
