import { useState } from 'react';
import type { MacroAiConfig } from '../../../host/bridge/channels';
import { useApp } from '../../app/context';
import { saveMacroAiSettings } from '../../commands/macros/ai-settings';
import { Field, Key } from '../../shared';

interface AiProviderProps {
  config: MacroAiConfig;
  onSaved(): void;
}

/** Which service drafts the macros. Its key goes to the host and is never shown again. */
export function AiProvider({ config, onSaved }: AiProviderProps) {
  const app = useApp();
  const [endpoint, setEndpoint] = useState(config.endpoint);
  const [model, setModel] = useState(config.model);
  const [apiKey, setApiKey] = useState('');
  const saveProvider = async () => {
    const answer = await saveMacroAiSettings(app, { endpoint, model });
    if (answer?.ok && config.hasApiKey) onSaved();
  };
  const saveKey = async () => {
    const answer = await saveMacroAiSettings(app, { apiKey });
    if (answer?.ok) setApiKey('');
  };
  return (
    <div className="side">
      <h3>Provider</h3>
      <Field label="Endpoint">
        <input
          className="input"
          spellCheck={false}
          value={endpoint}
          onChange={({ currentTarget }) => setEndpoint(currentTarget.value)}
        />
      </Field>
      <Field label="Model">
        <input
          className="input"
          spellCheck={false}
          value={model}
          onChange={({ currentTarget }) => setModel(currentTarget.value)}
        />
      </Field>
      <Key onClick={saveProvider}>Save provider settings</Key>
      <Field label="API key">
        <input
          className="input"
          type="password"
          autoComplete="off"
          placeholder={config.hasApiKey ? 'Stored securely' : 'Required'}
          value={apiKey}
          onChange={({ currentTarget }) => setApiKey(currentTarget.value)}
        />
      </Field>
      <Key disabled={!apiKey.trim()} onClick={saveKey}>
        Save API key
      </Key>
      {config.hasApiKey && (
        <Key look="quiet" onClick={() => saveMacroAiSettings(app, { clearApiKey: true })}>
          Clear API key
        </Key>
      )}
    </div>
  );
}
