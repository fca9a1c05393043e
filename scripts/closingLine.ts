import type { Reporter, TestModule } from 'vitest/node'
import { type FileResult, joinResults, readResults, writeResults } from './testResults.ts'

/** Ends the run with one line that people and machines can read, after the tests that needed a second try. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], unhandledErrors: readonly unknown[]) {
    const file = process.env.TEST_RESULTS
    const results = joinResults(readResults(file), modules.map(resultOf))
    // An error outside of any test belongs to no file that could run again.
    if (file && unhandledErrors.length === 0) writeResults(file, results)
    const sum = (kind: 'passed' | 'failed' | 'skipped') =>
      results.reduce((total, each) => total + each[kind], 0)
    const failed = sum('failed') + unhandledErrors.length
    const skipped = sum('skipped') > 0 ? `, ${sum('skipped')} skipped` : ''
    const unsteady = results.filter((each) => each.failed === 0).flatMap((each) => each.unsteady)
    // After the other reporters have printed their summaries.
    process.on('exit', () => {
      // The last race of this kind was a real one, and lost people's files.
      if (unsteady.length > 0)
        console.log(`Passed only at a later try. Look for the race:\n${unsteady.join('\n')}`)
      console.log(`${sum('passed')} passed, ${failed} failed${skipped}`)
    })
  }
}

function resultOf(module: TestModule): FileResult {
  const path = module.relativeModuleId
  // A file that could not even be loaded has no tests to count.
  const result: FileResult = {
    path,
    passed: 0,
    failed: module.errors().length > 0 ? 1 : 0,
    skipped: 0,
    unsteady: module.errors().map(({ message }) => `  ${path}\n    ${firstLine(message)}`),
  }
  for (const test of module.children.allTests()) {
    const { state, errors } = test.result()
    if (state !== 'pending') result[state] += 1
    if (state !== 'failed' && !test.diagnostic()?.flaky) continue
    result.unsteady.push(`  ${path}: ${test.fullName}\n    ${firstLine(errors?.[0]?.message)}`)
  }
  return result
}

const firstLine = (message = '') => message.split('\n')[0]
