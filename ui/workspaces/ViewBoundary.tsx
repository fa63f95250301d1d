import { Component, type ErrorInfo, type ReactNode } from 'react';
import { asError } from '../../domain/core/text';
import { EmptyState, Key } from '../shared';

interface ViewBoundaryProps {
  children: ReactNode;
  /** Before it is tried again. */
  onReopen(): void;
}

/** A workspace that can't be loaded or drawn leaves its place empty, and the rest of the console goes on. */
export class ViewBoundary extends Component<ViewBoundaryProps, { error: Error | null }> {
  override state: { error: Error | null } = { error: null };

  static getDerivedStateFromError(error: unknown) {
    return { error: asError(error) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('A workspace could not be drawn:', error, componentStack);
  }

  private readonly reopen = () => {
    this.props.onReopen();
    this.setState({ error: null });
  };

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <EmptyState title="This workspace has stopped" body={error.message}>
        <Key onClick={this.reopen}>Open it again</Key>
      </EmptyState>
    );
  }
}
