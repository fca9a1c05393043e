import { readFile } from 'node:fs/promises'
import { join, resolve, sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { getMimeType } from 'hono/utils/mime'
import { tellPage } from '#backend/tellPage.ts'
import { waitingPage } from './waitingPage.ts'

/** How long the window may stay empty. */
const PATIENCE_MS = 1000

/**
 * Answers a request of the page's scheme with a built file. Whatever is no file of the page gets the
 * entry document, whose router then shows the route; no path leads out of the page's folder.
 */
export async function answerPageRequest(
  pageFolder: string,
  url: string,
  /** What the page is told before its first script runs. */
  settings: Promise<object> = Promise.resolve({}),
): Promise<Response> {
  const folder = resolve(pageFolder)
  let path: string
  try {
    path = decodeURIComponent(new URL(url).pathname)
  } catch {
    return new Response('This address cannot be read.', { status: 400 })
  }
  const file = resolve(join(folder, path))
  const entry = join(folder, 'index.html')
  const content = file.startsWith(folder + sep) && file !== entry ? await read(file) : undefined
  if (content) {
    const type = getMimeType(file) ?? 'application/octet-stream'
    return new Response(content, { headers: { 'content-type': type } })
  }
  const told = await Promise.race([settings, pause(PATIENCE_MS, undefined, { ref: false })])
  const headers = { 'content-type': 'text/html; charset=utf-8' }
  if (!told) return new Response(waitingPage, { status: 503, headers })
  return new Response(tellPage(await readFile(entry, 'utf8'), told), { headers })
}

/** The file's content; nothing for a folder or a missing file. */
const read = (file: string) => readFile(file).catch(() => undefined)
