import type { Reporter, TestModule } from 'vitest/node'

/** Ends the run with one line that people and machines can read, after the tests that needed a second try. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], unhandledErrors: readonly unknown[]) {
    const counts = { passed: 0, failed: unhandledErrors.length, skipped: 0 }
    const unsteady: string[] = []
    for (const module of modules) {
      // A file that could not even be loaded has no tests to count.
      if (module.errors().length > 0) counts.failed += 1
      for (const test of module.children.allTests()) {
        const { state, errors } = test.result()
        if (state !== 'pending') counts[state] += 1
        if (!test.diagnostic()?.flaky) continue
        const reason = errors?.[0]?.message.split('\n')[0] ?? ''
        unsteady.push(`  ${module.relativeModuleId}: ${test.fullName}\n    ${reason}`)
      }
    }
    const skipped = counts.skipped > 0 ? `, ${counts.skipped} skipped` : ''
    // After the other reporters have printed their summaries.
    process.on('exit', () => {
      // The last race of this kind was a real one, and lost people's files.
      if (unsteady.length > 0)
        console.log(`Passed only at the second try. Look for the race:\n${unsteady.join('\n')}`)
      console.log(`${counts.passed} passed, ${counts.failed} failed${skipped}`)
    })
  }
}
