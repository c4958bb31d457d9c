import type { Reporter, TestModule } from 'vitest/node';

/** Ends a run with one plain line that any reader of the log can count on. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]) {
    const counts = { passed: 0, failed: 0, skipped: 0 };
    const repeated: string[] = [];
    for (const module of modules) {
      const hasFailedTest = [...module.children.allTests('failed')].length > 0;
      // A file whose set-up fails has no test that could say so.
      if (module.state() === 'failed' && !hasFailedTest) counts.failed += 1;
      for (const test of module.children.allTests()) {
        const { state } = test.result();
        if (state !== 'pending') counts[state] += 1;
        const tries = test.diagnostic()?.retryCount ?? 0;
        if (state === 'passed' && tries > 0)
          repeated.push(`${module.relativeModuleId}: ${test.name}`);
      }
    }
    // They may be hurt by a busy machine, or fail now and then for a reason of the program's.
    if (repeated.length > 0) console.log(`Passed at the second try only:\n${repeated.join('\n')}`);
    console.log(
      `${counts.passed} passed, ${counts.failed} failed${counts.skipped ? `, ${counts.skipped} skipped` : ''}`,
    );
  }
}
