/** Types, lint, format, import direction and the database's functions, side by side. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'

const bin = join(import.meta.dirname, '../node_modules/.bin')
const run = (command: string, args: string[]) =>
  new Promise<number>((done) =>
    spawn(command, args, { stdio: 'inherit', cwd: join(import.meta.dirname, '..') }).on(
      'close',
      (code) => done(code ?? 1),
    ),
  )

const generated = await run(process.execPath, ['scripts/generateTypes.ts'])
const codes = await Promise.all([
  run(join(bin, 'tsc'), ['--noEmit']),
  run(join(bin, 'biome'), ['check', '--error-on-warnings']),
  run(process.execPath, ['scripts/checkImports.ts']),
  run(process.execPath, ['scripts/checkFunctions.ts']),
])
process.exit(Math.max(generated, ...codes))
