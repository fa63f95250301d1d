/*
 * Edits the endpoint, model and API key used for the AI service. Stored settings arrive through
 * the services store and are copied into local drafts; saving and clearing share one routine that
 * sends a change, blocks the buttons meanwhile and reports the outcome. The key itself is not read
 * back: the store only tells whether there is one.
 */
import { type FormEvent, useEffect, useState } from 'react';
import type { MacroAiUpdate } from '../../../host/bridge/channels';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { readMacroAiSettings, saveMacroAiSettings } from '../../commands/macros/ai-settings';
import { Badge, Field, Key } from '../../shared';

/**
 * Stands in until the settings have been read, so the card starts as not logged in.
 */
const noSettings = { endpoint: '', model: '', hasApiKey: false };

/** The account of the service that drafts macros and draws keys. */
export function AiLoginCard() {
  const app = useApp();
  const config = useSlice(app.services, (state) => state.aiConfig) ?? noSettings;
  const [endpoint, setEndpoint] = useState(config.endpoint);
  const [model, setModel] = useState(config.model);
  const [apiKey, setApiKey] = useState('');
  const [message, setMessage] = useState({ text: '', hasFailed: false });
  const [isBusy, setBusy] = useState(false);
  // The void keeps the result of the call from being returned to React, which accepts only a
  // cleanup function there.
  useEffect(() => void readMacroAiSettings(app), [app]);
  // Follows the stored endpoint when it changes. The model has an effect of its own, so a new
  // stored model does not overwrite an endpoint being typed.
  useEffect(() => setEndpoint(config.endpoint), [config.endpoint]);
  useEffect(() => setModel(config.model), [config.model]);

  // Takes the texts from the caller and picks one by the answer. No answer at all, or a failure
  // without an error text, gives the caller's failure text.
  const run = async (change: MacroAiUpdate, doing: string, done: (hasKey: boolean) => string, failure: string) => {
    setBusy(true);
    setMessage({ text: doing, hasFailed: false });
    const answer = await saveMacroAiSettings(app, change);
    setBusy(false);
    // Only success empties the key field, so after a failure the typed key is still there for
    // another try.
    if (answer?.ok) setApiKey('');
    const text = answer?.ok ? done(answer.config.hasApiKey) : answer?.error || failure;
    setMessage({ text, hasFailed: !answer?.ok });
  };
  const save = (event: FormEvent) => {
    // Stops the browser from submitting the form and loading the page anew.
    event.preventDefault();
    run(
      { endpoint, model, ...(apiKey && { apiKey }) },
      'Saving…',
      (hasKey) => (hasKey ? 'OpenAI login saved securely.' : 'Provider details saved. Enter an API key to log in.'),
      'OpenAI login is only available in the desktop application.',
    );
  };
  const clear = () =>
    run(
      { clearApiKey: true },
      'Clearing the login…',
      () => 'Saved OpenAI login cleared.',
      'Could not clear the OpenAI login.',
    );
  const { hasApiKey } = config;
  // A stored key is enough to save a new endpoint or model; without one, a key must be typed.
  // Spaces alone do not count as filled in.
  const canSave = endpoint.trim() !== '' && model.trim() !== '' && (hasApiKey || apiKey.trim() !== '');
  return (
    <form className="service-login" aria-label="OpenAI" onSubmit={save}>
      <header>
        <b>OpenAI</b>
        <Badge>{hasApiKey ? 'Login saved' : 'Not logged in'}</Badge>
        <p className="caption">Used by the AI macro builder.</p>
      </header>
      <dl>
        <dt>Endpoint</dt>
        <dd>{config.endpoint}</dd>
        <dt>Model</dt>
        <dd>{config.model}</dd>
        <dt>Saved credentials</dt>
        <dd>{hasApiKey ? 'API key stored securely' : 'None'}</dd>
      </dl>
      <div className="service-fields">
        <Field label="API endpoint">
          <input
            spellCheck={false}
            value={endpoint}
            onChange={({ currentTarget }) => setEndpoint(currentTarget.value)}
          />
        </Field>
        <Field label="Model">
          <input spellCheck={false} value={model} onChange={({ currentTarget }) => setModel(currentTarget.value)} />
        </Field>
        <Field label="API key">
          <input
            type="password"
            autoComplete="off"
            placeholder={hasApiKey ? 'Stored securely' : 'Required'}
            value={apiKey}
            onChange={({ currentTarget }) => setApiKey(currentTarget.value)}
          />
        </Field>
        <Key type="submit" look="primary" disabled={isBusy || !canSave}>
          Save Login
        </Key>
        <Key disabled={isBusy || !hasApiKey} onClick={clear}>
          Clear Saved Login
        </Key>
      </div>
      <p role="status" className={message.hasFailed ? 'field-error' : undefined}>
        {message.text}
      </p>
    </form>
  );
}
