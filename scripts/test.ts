/** All tests: rules, the backend, and journeys through the built system in a real browser. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { ensureBrowser } from './ensureBrowser.ts'

const root = join(import.meta.dirname, '..')
const bin = join(root, 'node_modules/.bin')
const run = (command: string, args: string[]) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit' }).status ?? 1

ensureBrowser()
const types = run(process.execPath, ['scripts/generateTypes.ts'])
process.exit(types || run(join(bin, 'vitest'), ['run', ...process.argv.slice(2)]))
