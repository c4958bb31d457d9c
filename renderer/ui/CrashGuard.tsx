import { Component, type ReactNode } from 'react';

export interface CrashGuardProps {
  children: ReactNode;
  /** Stands in for what failed; nothing when left out. */
  renderCrash?(goOn: () => void): ReactNode;
}

/**
 * Keeps an error in one part of a page from emptying the whole page, with all that its other parts
 * hold.
 */
export class CrashGuard extends Component<CrashGuardProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    const { children, renderCrash } = this.props;
    if (!this.state.hasFailed) return children;
    return renderCrash?.(() => this.setState({ hasFailed: false })) ?? null;
  }
}
