import { Component, type ErrorInfo, type ReactNode } from 'react';
import { asError } from '../../domain/core/text';
import { Key } from '../shared/Key';
import { dismissStartupSplash } from './splash';

/** What cannot be drawn leaves a message and a way on, instead of an empty window. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  override state: { error: Error | null } = { error: null };

  static getDerivedStateFromError(error: unknown) {
    return { error: asError(error) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    dismissStartupSplash();
    console.error('Kestrane renderer error:', error, componentStack);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <div className="app-error-shell">
        <div className="app-error-panel" role="alert">
          <h1>Kestrane hit a renderer error</h1>
          <p>{error.message}</p>
          <Key look="primary" onClick={() => location.reload()}>
            Reload
          </Key>
        </div>
      </div>
    );
  }
}
