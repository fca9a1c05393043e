import { readFile } from 'node:fs/promises'
import { join, resolve, sep } from 'node:path'
import { getMimeType } from 'hono/utils/mime'
import type { BackendAddress } from '#desktop/bridge.ts'

/**
 * Answers a request of the page's scheme with a built file. Whatever is no file of the page gets the
 * entry document, whose router then shows the route; no path leads out of the page's folder.
 */
export async function answerPageRequest(
  pageFolder: string,
  url: string,
  /** The page's first load waits for it. */
  backend?: Promise<BackendAddress>,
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
  const document = await readFile(entry, 'utf8')
  return new Response(withSettings(document, await backend), {
    headers: { 'content-type': 'text/html; charset=utf-8' },
  })
}

/** The file's content; nothing for a folder or a missing file. */
const read = (file: string) => readFile(file).catch(() => undefined)

/** Tells the page where its backend answers, before its first script runs. */
function withSettings(document: string, backend: BackendAddress | undefined): string {
  if (!backend) return document
  const settings = JSON.stringify(backend).replaceAll('<', '\\u003c')
  return document.replace('<head>', () => `<head><script>__SHAREWICK__=${settings}</script>`)
}
