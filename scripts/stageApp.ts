/**
 * Puts one product together as it is installed: the shell and the backend as plain JavaScript, the
 * built page, the database scripts and the icon, and nothing else.
 */
import { globSync } from 'node:fs'
import { cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { type BuildOptions, build, type Plugin } from 'esbuild'
import { migratedSnapshot, snapshotSources } from '../backend/engine/migratedSnapshot.ts'
import type { ResolvedTarget } from '../shell/target.ts'
import { inPieces } from './inPieces.ts'

const root = join(import.meta.dirname, '..')

export async function stageApp(target: ResolvedTarget, folder: string): Promise<string> {
  await stageSystem(folder)
  await nameProduct(target, folder)
  return folder
}

/** What all products have in common. */
export async function stageSystem(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  const files = [
    'dist',
    // A first start begins with the database that the build has made, and finds it by its sources.
    relative(root, await migratedSnapshot()),
    ...snapshotSources,
  ]
  await Promise.all([
    ...globSync(files, { cwd: root }).map((file) =>
      cp(join(root, file), join(folder, file), { recursive: true }),
    ),
    bundleShell(join(folder, 'shell')),
    bundleFunctions(join(folder, 'supabase/functions')),
  ])
}

/** What makes a staged system one product of the suite. */
export async function nameProduct(target: ResolvedTarget, folder: string): Promise<void> {
  await Promise.all([
    cp(join(root, target.icon), join(folder, target.icon)),
    writeFile(join(folder, 'package.json'), JSON.stringify(packageOf(target), null, 2)),
  ])
}

const packageOf = ({ id, productName, version, description }: ResolvedTarget) => ({
  name: id,
  productName,
  version,
  description,
  author: 'Orvane',
  type: 'module',
  main: 'shell/main.cjs',
})

const shared: BuildOptions = {
  absWorkingDir: root,
  bundle: true,
  platform: 'node',
  target: 'node24',
  logLevel: 'warning',
}

/** Some packages are written for Node's older module system and look for its `require`. */
const esModule: BuildOptions = {
  ...shared,
  format: 'esm',
  banner: {
    js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);",
  },
}

async function bundleShell(outdir: string): Promise<void> {
  await Promise.all([
    build({
      ...shared,
      entryPoints: {
        main: 'shell/platform/electron/main.ts',
        preload: 'shell/platform/electron/preload.ts',
      },
      outdir,
      outExtension: { '.js': '.cjs' },
      format: 'cjs',
      external: ['electron'],
      define: { 'import.meta.dirname': '__dirname', 'import.meta.filename': '__filename' },
    }),
    build({
      ...esModule,
      entryPoints: [
        'shell/backendHost.ts',
        'backend/engine/databaseThread.ts',
        'backend/functions/functionWorker.ts',
      ],
      outdir,
      entryNames: '[name]',
      splitting: true,
      plugins: [keepPlaces],
    }),
    // PostgreSQL itself, which its package looks for beside its own code.
    ...globSync('node_modules/@electric-sql/pglite/dist/*.{wasm,data}', { cwd: root }).map((file) =>
      cp(join(root, file), join(outdir, basename(file))),
    ),
  ])
}

/** The backend's code ends up in one folder, but goes on looking for files from where it stood. */
const keepPlaces: Plugin = {
  name: 'keep-places',
  setup({ onLoad }) {
    onLoad({ filter: /[\\/]backend[\\/].*\.ts$/ }, async ({ path }) => {
      const place = JSON.stringify(`/../${relative(root, dirname(path)).replaceAll('\\', '/')}`)
      const source = await readFile(path, 'utf8')
      const contents = source
        .replaceAll('import.meta.dirname', `(import.meta.dirname + ${place})`)
        .replace(/(new URL\('\.\/\w+)\.ts'/g, "$1.js'")
      return { contents, loader: 'ts' }
    })
  },
}

/** Each function under the name that the backend calls it by. */
async function bundleFunctions(outdir: string): Promise<void> {
  const entryPoints = globSync('supabase/functions/[a-z0-9]*/index.ts', { cwd: root })
  await build({ ...esModule, ...inPieces, entryPoints, outdir, outbase: 'supabase/functions' })
}
