import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { snapshotSources } from '../backend/engine/migratedSnapshot.ts'
import { whenChanged } from './whenChanged.ts'

const root = join(import.meta.dirname, '..')

export const pageSources = [
  'src/**/*.*',
  'public/**/*.*',
  'index.html',
  'vite.config.ts',
  ...snapshotSources,
]

/** Builds the page into `dist`, and the database that a first start begins with. */
export async function buildPage(): Promise<void> {
  const result = join(root, 'dist/index.html')
  await whenChanged('page', { sources: pageSources, result }, async () => {
    console.log('Building the page.')
    await Promise.all([
      run(join(root, 'scripts/generateTypes.ts')),
      run(join(root, 'node_modules/vite/bin/vite.js'), 'build', '--logLevel', 'error'),
    ])
  })
}

async function run(script: string, ...args: string[]): Promise<void> {
  const child = spawn(process.execPath, [script, ...args], { cwd: root, stdio: 'inherit' })
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error('The page could not be built. The reason is printed above.')
}
