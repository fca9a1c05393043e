import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { startBackend } from '../../backend/startBackend.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    /** Where the built system answers. */
    site: {
      url: string
      anonKey: string
      serviceKey: string
      /** Keeps the messages that would have gone out by mail. */
      folder: string
    }
  }
}

const root = join(import.meta.dirname, '../..')

/** Builds the page and starts the whole system once, with an empty database, for all journeys. */
export default async function serveBuiltPage(project: TestProject) {
  const page = join(root, 'dist')
  // In a process of its own: this one is set up for tests, and would build a page for them.
  const vite = join(root, 'node_modules/vite/bin/vite.js')
  execFileSync(process.execPath, [vite, 'build', '--logLevel', 'error'], {
    cwd: root,
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: 'inherit',
  })
  const folder = await mkdtemp(join(tmpdir(), 'journeys-'))
  const env = { TRUST_PROXY: 'true' }
  const backend = await startBackend({ data: folder, port: 0, page, env, log: () => {} })
  const { url, anonKey, serviceKey = '' } = backend
  project.provide('site', { url, anonKey, serviceKey, folder })
  return async () => {
    await backend.close()
    // Code that is still being compiled is written there a moment later.
    await rm(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}
