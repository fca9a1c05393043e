import { readFile, stat } from 'node:fs/promises'
import { join, resolve, sep } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { Hono } from 'hono'
import { getMimeType } from 'hono/utils/mime'
import { tellPage } from './tellPage.ts'

export interface PageSettings {
  /** Where the backend answers; without it, where the page was found. */
  url?: string
  anonKey: string
  publicUrl: string
  target?: string
  /** Products that others started use this page for their links, too. */
  isShared?: boolean
}

const packers = {
  br: (data: Buffer) =>
    promisify(brotliCompress)(data, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: promisify(gzip),
}
const worthPacking = /^(text\/|image\/svg|application\/(json|manifest|wasm|xml))/

/**
 * Sign-up forms and booking pages stand on other websites, where a press could be lured onto whatever is framed. So this
 * names exactly the pages that show nothing else: a guest's own page has a button that cancels.
 */
const framed =
  /^\/(signup\/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}|book\/[a-z0-9-]+(\/[a-z0-9-]+)?)$/

/** Serves the built page; every address that is no file shows the page, whose router reads it. */
export function pageRoutes(
  builtPage: string,
  settings: PageSettings,
  /** Puts what an address leads to into the page's head. */
  introduce: (document: string, path: string) => Promise<string> = async (document) => document,
): Hono {
  const folder = resolve(builtPage)
  const page = join(folder, 'index.html')
  const packed = new Map<string, Promise<Buffer>>()
  const app = new Hono()

  app.get('*', async (c, next) => {
    // A call of the backend that nothing answered is no route of the page.
    if (/^\/\w+\/v1(\/|$)/.test(c.req.path)) return next()
    const wanted = join(folder, decoded(c.req.path))
    const info = wanted.startsWith(folder + sep) ? await stat(wanted).catch(() => null) : null
    const isAsset = c.req.path.startsWith('/assets/')
    if (isAsset && !info?.isFile()) return next()
    const file = info?.isFile() ? wanted : page

    const type = getMimeType(file) ?? 'application/octet-stream'
    const accepted = c.req.header('accept-encoding') ?? ''
    const encoding = worthPacking.test(type)
      ? (['br', 'gzip'] as const).find((name) => accepted.includes(name))
      : undefined

    let body: Buffer
    if (file === page) {
      const { url = new URL(c.req.url).origin } = settings
      const document = await introduce(await readFile(page, 'utf8'), c.req.path)
      body = Buffer.from(tellPage(document, { ...settings, url }))
      if (encoding) body = await packers[encoding](body)
    } else if (encoding) {
      const key = `${encoding} ${file} ${info?.mtimeMs}`
      const once = packed.get(key) ?? readFile(file).then(packers[encoding])
      packed.set(key, once)
      body = await once
    } else {
      body = await readFile(file)
    }

    return c.body(new Uint8Array(body), 200, {
      'content-type': type,
      // Built assets carry a digest in their names; the page itself is always asked for again.
      'cache-control': isAsset ? 'public, max-age=31536000, immutable' : 'no-cache',
      'content-security-policy': `frame-ancestors ${framed.test(c.req.path) ? '*' : "'self'"}`,
      'x-content-type-options': 'nosniff',
      vary: 'accept-encoding',
      ...(encoding && { 'content-encoding': encoding }),
    })
  })
  return app
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return '/'
  }
}
