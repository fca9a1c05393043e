/**
 * Builds what a hosted project needs into `release/hosted`, for the project's own tool: the migrations, and the
 * functions, which share what they have in common. The README says how they are brought there.
 */
import { globSync } from 'node:fs'
import { cp, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { build, type Plugin } from 'esbuild'
import { inPieces } from './inPieces.ts'

const functions = join(import.meta.dirname, '../supabase/functions')
const target = join(import.meta.dirname, '../release/hosted/supabase/functions')

/** Each function as its project calls it. */
const serveEach: Plugin = {
  name: 'serve-each',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^hosted:/ }, ({ path }) => ({ path: path.slice(7), namespace: 'hosted' }))
    onLoad({ filter: /.*/, namespace: 'hosted' }, ({ path }) => ({
      contents: `
        import { serveHosted } from './_shared/serveHosted.ts'
        import handler from './${path}/index.ts'
        serveHosted(handler)`,
      resolveDir: functions,
    }))
  },
}

await rm(target, { recursive: true, force: true })
const names = globSync('[a-z0-9]*/index.ts', { cwd: functions }).map(dirname).sort()
await build({
  entryPoints: names.map((name) => ({ in: `hosted:${name}`, out: `${name}/index` })),
  plugins: [serveEach],
  outdir: target,
  ...inPieces,
  // The project's tool looks for TypeScript, and takes along what a function imports.
  outExtension: { '.js': '.ts' },
  target: 'es2023',
  // Some packages ask for Node's own modules in the older way.
  banner: {
    js: `import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url)`,
  },
})

// The gateway's own check knows the older kind of keys only, so each function checks its callers itself.
await writeFile(
  join(target, '../config.toml'),
  [
    'project_id = "sharewick"\n',
    ...names.map((name) => `[functions.${name}]\nverify_jwt = false\n`),
  ].join('\n'),
)
const migrations = join(target, '../migrations')
await rm(migrations, { recursive: true, force: true })
await cp(join(functions, '../migrations'), migrations, { recursive: true })
console.log(`${names.length} functions in ${target}`)
