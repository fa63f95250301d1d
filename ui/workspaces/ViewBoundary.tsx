import { Component, type ErrorInfo, type ReactNode } from 'react';
import { EmptyState, Key } from '../shared';

/** A workspace that can't be drawn leaves its place empty, and the rest of the console goes on. */
export class ViewBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  override state: { error: Error | null } = { error: null };

  static getDerivedStateFromError(error: unknown) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('A workspace could not be drawn:', error, componentStack);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <EmptyState title="This workspace has stopped" body={error.message}>
        <Key onClick={() => this.setState({ error: null })}>Open it again</Key>
      </EmptyState>
    );
  }
}
