import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { openDisplay } from './display.ts'
import { serveTestPage } from './testPage.ts'

/** A user's desktop with an empty home folder, on which the shell can be started and used. */
export async function openDesktop() {
  const home = await mkdtemp(join(tmpdir(), 'desktop-'))
  const display = await openDisplay()
  const page = await serveTestPage()
  const running = new Set<ChildProcess>()
  const openedLinks = join(home, 'opened-links')

  await mkdir(join(home, 'app/dist'), { recursive: true })
  await writeFile(join(home, 'app/dist/index.html'), page.document)
  await mkdir(join(home, 'bin'))
  await writeFile(join(home, 'bin/xdg-open'), `#!/bin/sh\necho "$1" >> ${openedLinks}\n`, {
    mode: 0o755,
  })

  return {
    home,
    page,
    /** Starts a product of the suite; resolves with its exit code once it has ended. */
    start(...args: string[]): { process: ChildProcess; exit: Promise<number | null> } {
      const child = spawn(process.execPath, [join(import.meta.dirname, 'main.ts'), ...args], {
        stdio: 'inherit',
        env: {
          ...process.env,
          DISPLAY: display.name,
          HOME: home,
          XDG_CONFIG_HOME: join(home, '.config'),
          XDG_DATA_HOME: join(home, '.local'),
          PATH: `${join(home, 'bin')}${delimiter}${process.env.PATH}`,
          TEST_ROOT: join(home, 'app'),
          ORVANE_DESKTOP_PREVIEW: 'true',
          VITE_SUPABASE_URL: 'http://backend.test',
          VITE_SUPABASE_ANON_KEY: 'public key',
        },
      })
      running.add(child)
      return { process: child, exit: once(child, 'exit').then(([code]) => code) }
    },
    /** The addresses that were handed to the system so far. */
    async openedLinks(): Promise<string[]> {
      if (!existsSync(openedLinks)) return []
      return (await readFile(openedLinks, 'utf8')).trim().split('\n')
    },
    async close() {
      for (const child of running) {
        if (child.exitCode === null && child.kill()) await once(child, 'exit')
      }
      page.close()
      display.close()
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}
