/*
 * Keeps an error thrown while drawing the children from taking down the rest of the screen. React
 * first asks for the new state, which puts the fallback in place, then calls `componentDidCatch`,
 * which hands the error to two separate reporters. Calling `onReset` from the fallback clears the
 * flag, and the children are drawn afresh.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { captureError } from '@/core/crashReporting';
import { reportError } from '@/telemetry/diagnostics';
import { errorFrom } from '@/tools/thrown';

interface CrashBoundaryProps {
  children: ReactNode;
  /** Draws what takes the place of the failed part. Without it, the place stays empty. */
  renderFallback?: (onReset: () => void) => ReactNode;
}

interface CrashBoundaryState {
  hasError: boolean;
}

/**
 * Applies to each stack by itself, so a report holds up to 25 lines of both.
 */
const REPORTED_LINES = 25;

/** What fails to be drawn inside is reported, and leaves everything outside as it is. */
export class CrashBoundary extends Component<CrashBoundaryProps, CrashBoundaryState> {
  override state = { hasError: false };

  static getDerivedStateFromError(): CrashBoundaryState {
    return { hasError: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    captureError(error, { componentStack });
    // Nobody waits for this report; the `catch` keeps its failure from becoming an unhandled
    // rejection.
    reportRenderError(error, componentStack).catch(() => undefined);
  }

  /**
   * An arrow field, because `renderFallback` gets it detached from the instance.
   */
  handleReset = (): void => this.setState({ hasError: false });

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children;
    return this.props.renderFallback?.(this.handleReset) ?? null;
  }
}

async function reportRenderError(thrown: unknown, componentStack?: string | null): Promise<void> {
  const error = errorFrom(thrown);
  await reportError('JS_RENDER_ERROR', `${error.name}: ${error.message}`, {
    ...(error.stack && { stack: firstLines(error.stack) }),
    ...(componentStack && { component_stack: firstLines(componentStack) }),
  });
}

function firstLines(text: string): string {
  return text.split('\n').slice(0, REPORTED_LINES).join('\n');
}
