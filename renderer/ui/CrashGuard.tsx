import { Component, type ReactNode } from 'react';

interface CrashGuardProps {
  children: ReactNode;
  /** Stands in for what failed; nothing when left out. */
  renderCrash?(goOn: () => void): ReactNode;
  /**
   * Names the content. When the name changes, an earlier error is forgotten and the new content is
   * shown.
   */
  content?: string;
}

interface CrashGuardState {
  content?: string;
  hasFailed: boolean;
}

/**
 * Keeps an error in one part of a page from emptying the whole page, with all that its other parts
 * hold.
 */
export class CrashGuard extends Component<CrashGuardProps, CrashGuardState> {
  override state: CrashGuardState = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ content }: CrashGuardProps, state: CrashGuardState) {
    return content === state.content ? null : { content, hasFailed: false };
  }

  override render() {
    const { children, renderCrash } = this.props;
    if (!this.state.hasFailed) return children;
    return renderCrash?.(() => this.setState({ hasFailed: false })) ?? null;
  }
}
