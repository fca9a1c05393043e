import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, globSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')
const stamp = join(root, '.cache/built-page')
const sources = [
  'src/**/*.*',
  'public/**/*.*',
  'supabase/migrations/*.sql',
  'index.html',
  'vite.config.ts',
  'package-lock.json',
]

/** Builds the page into `dist` unless it was built from the same sources and settings. */
export async function buildPage(): Promise<void> {
  const fingerprint = await fingerprintOfSources()
  const built = await readFile(stamp, 'utf8').catch(() => '')
  if (built === fingerprint && existsSync(join(root, 'dist/index.html'))) return

  console.log('Building the page.')
  await Promise.all([
    // Makes the migrated database too, from which a first start begins.
    run(join(root, 'scripts/generateTypes.ts')),
    run(join(root, 'node_modules/vite/bin/vite.js'), 'build', '--logLevel', 'error'),
  ])
  await mkdir(join(root, '.cache'), { recursive: true })
  await writeFile(stamp, fingerprint)
}

async function fingerprintOfSources(): Promise<string> {
  const hash = createHash('sha256')
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('VITE_')) hash.update(`${name}=${value}\n`)
  }
  const files = globSync(sources, { cwd: root })
    .filter((file) => !/\.(test\.tsx?|generated\.ts)$/.test(file))
    .sort()
  const contents = await Promise.all(files.map((file) => readFile(join(root, file))))
  files.forEach((file, index) => {
    hash.update(`${file}\n`).update(contents[index] ?? '')
  })
  return hash.digest('hex')
}

async function run(script: string, ...args: string[]): Promise<void> {
  const child = spawn(process.execPath, [script, ...args], { cwd: root, stdio: 'inherit' })
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error('The page could not be built. The reason is printed above.')
}
