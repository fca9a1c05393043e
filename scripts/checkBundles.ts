/**
 * Loads each function as a hosted project gets it, in the runtime that such a project has: a package that asks
 * for something that isn't there shows here, and not at the first call. Then a newsletter goes out through them.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { findDeno } from './findDeno.ts'

const root = join(import.meta.dirname, '..')
const run = (command: string, args: string[]) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit' }).status ?? 1

const loader = join(import.meta.dirname, 'loadBundles.js')
const functions = join(root, 'release/hosted/supabase/functions')
process.exitCode =
  run(process.execPath, [join(import.meta.dirname, 'bundleFunctions.ts')]) ||
  run(findDeno(), ['run', '-A', '--no-check', loader, functions]) ||
  run(process.execPath, [join(import.meta.dirname, 'checkNewsletter.ts')])
