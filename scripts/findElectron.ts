import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')
const electron = join(root, 'node_modules/electron')
const refused = join(root, '.cache/electron-refused')
const DAY = 24 * 60 * 60 * 1000

/** Electron's program, fetched when it is first needed; nothing where it can't be fetched. */
export async function findElectron(): Promise<string | undefined> {
  const known = readProgram()
  if (known) return known
  // Some networks don't let the download through. Asking again at every start would only slow it down.
  if (existsSync(refused) && Date.now() - statSync(refused).mtimeMs < DAY) return undefined

  console.log('Fetching Electron, which shows the window. This happens once.')
  const { status } = spawnSync(process.execPath, [join(electron, 'install.js')])
  if (status === 0) return readProgram()
  mkdirSync(join(root, '.cache'), { recursive: true })
  writeFileSync(refused, '')
  console.log("It can't be fetched here. An installed Chromium takes its place.")
  return undefined
}

function readProgram(): string | undefined {
  try {
    const program = join(electron, 'dist', readFileSync(join(electron, 'path.txt'), 'utf8'))
    return existsSync(program) ? program : undefined
  } catch {
    return undefined
  }
}
