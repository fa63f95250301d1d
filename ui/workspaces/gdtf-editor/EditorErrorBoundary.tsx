/*
 * Catches errors thrown while its children are drawn and shows a notice in their place. The error
 * stays in the state until `resetKey` changes; then it is dropped and the children are tried
 * again.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { asError } from '../../../domain/core/text';

interface GdtfEditorErrorBoundaryProps {
  /** With another one it is tried again. */
  resetKey: string;
  children: ReactNode;
}

interface BoundaryState {
  error: Error | null;
  resetKey: string;
}

/** What can't be drawn leaves the rest of the dialog, and the document, as they are. */
export class GdtfEditorErrorBoundary extends Component<GdtfEditorErrorBoundaryProps, BoundaryState> {
  /**
   * Starting with the key of the props means the first comparison finds no change.
   */
  override state: BoundaryState = { error: null, resetKey: this.props.resetKey };

  /**
   * Returns the error alone; React merges it into the state, so the remembered key survives.
   */
  static getDerivedStateFromError(error: unknown) {
    return { error: asError(error) };
  }

  /**
   * React calls this before every render, also the one that follows a caught error. With the same
   * key it must return null, or the error would be wiped at once and the failing children drawn
   * again. A new key is stored together with the cleared error, so the reset happens once per
   * change.
   */
  static getDerivedStateFromProps({ resetKey }: GdtfEditorErrorBoundaryProps, state: BoundaryState) {
    return resetKey === state.resetKey ? null : { error: null, resetKey };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('A part of the fixture editor could not be drawn:', error, componentStack);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <section className="panel inspector-failure" role="alert">
        <h2>This view could not be displayed</h2>
        <p>Your fixture document is retained. Switch sections or save a draft.</p>
        <p className="caption">{error.message}</p>
      </section>
    );
  }
}
