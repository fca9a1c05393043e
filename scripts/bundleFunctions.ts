/**
 * Builds each function into one file for a hosted project. They are deployed with the project's
 * own tool: `supabase functions deploy --workdir release/hosted`
 */
import { globSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { build } from 'esbuild'

const functions = join(import.meta.dirname, '../supabase/functions')
const target = join(import.meta.dirname, '../release/hosted/supabase/functions')

await rm(target, { recursive: true, force: true })
const names = globSync('[a-z0-9]*/index.ts', { cwd: functions }).map(dirname).sort()
await Promise.all(
  names.map((name) =>
    build({
      stdin: {
        contents: `
          import { serveHosted } from './_shared/serveHosted.ts'
          import handler from './${name}/index.ts'
          serveHosted(handler)`,
        resolveDir: functions,
      },
      outfile: join(target, name, 'index.ts'),
      bundle: true,
      format: 'esm',
      platform: 'node',
      target: 'es2023',
      minifySyntax: true,
      logLevel: 'warning',
    }),
  ),
)
console.log(`${names.length} functions in ${target}`)
