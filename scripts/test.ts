/** All tests: rules, the backend, and journeys through the built system in a real browser. */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensureBrowser } from './ensureBrowser.ts'
import { readResults } from './testResults.ts'

const root = join(import.meta.dirname, '..')
const bin = join(root, 'node_modules/.bin')
const folder = mkdtempSync(join(tmpdir(), 'tests-'))
const results = join(folder, 'results.json')
const run = (command: string, args: string[]) =>
  spawnSync(command, args, {
    cwd: root,
    env: { ...process.env, TEST_RESULTS: results },
    stdio: 'inherit',
  }).status ?? 1
const test = (args: string[]) => run(join(bin, 'vitest'), ['run', ...args])

ensureBrowser()
let code = run(process.execPath, ['scripts/generateTypes.ts']) || test(process.argv.slice(2))
if (code && existsSync(results)) {
  const failed = readResults(results).filter((file) => file.failed > 0)
  // Hundreds of tests at once can make a browser or a clock late. A few files go once more, one by one,
  // with a system of their own; a fault fails there, too.
  if (failed.length > 0 && failed.length <= 8) {
    code = test([...failed.map(({ path }) => path), '--maxWorkers=1'])
  }
}
rmSync(folder, { recursive: true })
process.exit(code)
