import type { App } from '../../app/app';

/** Goes to the effects, where a new one is to be chosen. */
export function openEffectsWorkspace(app: App): void {
  app.layout.setState({ drawer: 'effects', newEffectRequested: true });
}
