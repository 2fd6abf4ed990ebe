import { Component, type ErrorInfo, Fragment, type ReactNode } from 'react';
import { CRASH_WINDOW_MS, MAX_CRASHES_PER_WINDOW } from './constants.ts';

interface State {
  crashed: boolean;
  escalated: boolean;
  remountKey: number;
  lastError?: unknown;
}

/**
 * Builds the views of an editor anew when they fail. The document and its connection live outside, so nothing that
 * was written is lost. An editor that fails again and again is given up to the boundary above.
 */
export class EditorErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { crashed: false, escalated: false, remountKey: 0 };
  #crashTimes: number[] = [];

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { crashed: true, lastError: error };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    const now = Date.now();
    this.#crashTimes = [...this.#crashTimes.filter((time) => now - time < CRASH_WINDOW_MS), now];
    const crashes = this.#crashTimes.length;
    console.error('[NoteEditor] Editor render crashed; remounting:', error, componentStack, crashes);
    if (crashes < MAX_CRASHES_PER_WINDOW) {
      this.setState(({ remountKey }) => ({ crashed: false, remountKey: remountKey + 1 }));
    } else {
      this.setState({ escalated: true });
    }
  }

  override render(): ReactNode {
    const { crashed, escalated, remountKey, lastError } = this.state;
    if (escalated) throw lastError ?? new Error('Editor crash loop');
    return crashed ? null : <Fragment key={remountKey}>{this.props.children}</Fragment>;
  }
}
