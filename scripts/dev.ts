/** Shows the page from its sources, with a backend and data of its own: what changes in `src/` is on screen at once. */
import { createHash } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createServer } from 'vite'
import { migrationsIn } from '../backend/engine/migrate.ts'
import { tellPage } from '../backend/tellPage.ts'
import { openBackend } from '../shell/backend.ts'
import { explainFailure } from '../shell/explainFailure.ts'
import { readObject } from '../src/lib/read.ts'
import { readOptions } from './options.ts'

const root = join(import.meta.dirname, '..')
const { env } = process

async function develop(): Promise<void> {
  const { target, port: chosenPort } = readOptions()
  await import('./generateTypes.ts')
  const backend = Promise.withResolvers<object>()
  const server = await createServer({
    root,
    plugins: [
      {
        name: 'tell-page',
        transformIndexHtml: async (html) => tellPage(html, await backend.promise),
      },
    ],
    server: { port: Number(chosenPort) || 8080, strictPort: chosenPort !== undefined },
  })
  await server.listen()
  const page = server.resolvedUrls?.local[0] ?? ''

  // Letters lead to this page, too.
  env.PAGE_URL ||= page.replace(/\/$/, '')
  const data = env.BACKEND_DATA || (await trialData(join(root, '.cache/dev')))
  const port = Number(env.BACKEND_PORT) || 0
  const { address, close } = await openBackend({ data, port, target: target.id })
  backend.resolve({ ...address, target: target.id })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => close().then(() => process.exit()))
  }
  console.log(`${target.productName}: ${new URL(target.initialRoute, page)}
All controls: ${new URL('src/core/ui/gallery/gallery.html', page)}
Your trial data and its mail: ${data}`)
}

/** A database can't follow a migration whose text has changed since: trial data then begins anew. */
async function trialData(folder: string): Promise<string> {
  const migrations = join(root, 'supabase/migrations')
  const digestOf = async (file: string) => {
    const text = await readFile(join(migrations, file))
    return [file, createHash('sha256').update(text).digest('hex')]
  }
  const files = await migrationsIn(migrations)
  const now = Object.fromEntries(await Promise.all(files.map(digestOf)))
  const list = join(folder, 'migrations.json')
  const before = readObject(JSON.parse(await readFile(list, 'utf8').catch(() => '{}')))
  const edited = Object.keys(before).find((file) => before[file] !== now[file])
  if (edited) {
    console.log(`${edited} has changed, so the trial data begins anew.`)
    await rm(folder, { recursive: true })
  }
  await mkdir(folder, { recursive: true })
  await writeFile(list, JSON.stringify(now))
  return folder
}

develop().catch((error) => {
  console.error(explainFailure(error))
  process.exit(1)
})
