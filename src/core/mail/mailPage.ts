import { withPictures } from '#lib/mail/withPictures.ts'
import { foldEarlier } from './foldEarlier.ts'
import { nameLinks } from './nameLinks.ts'

interface PageOptions {
  /** Those that came with the mail, by their ids, as data addresses. */
  pictures?: Readonly<Record<string, string>>
  /** Lets pictures be loaded from outside, which tells their senders that the mail was read, when and from where. */
  hasOutsidePictures?: boolean
  /** The mails that stand below an answer are folded under this. */
  earlierLabel?: string
  isDark?: boolean
}

/** With its beginning said: a style that stands first would otherwise be taken for the head's, and dropped with it. */
const read = (html: string): HTMLElement =>
  new DOMParser().parseFromString(`<body>${html}`, 'text/html').body

const loading = ['src', 'srcset', 'background', 'poster']

/** The attributes of a page that load something from elsewhere. Strangers write it, so no pattern looks for its tags. */
const outsideIn = (body: HTMLElement) =>
  [...body.querySelectorAll(loading.map((name) => `[${name}]`).join())].flatMap((element) =>
    loading
      .filter((name) => /https?:/i.test(element.getAttribute(name) ?? ''))
      .map((name) => ({ element, name })),
  )

/** Whether a cleaned mail would load something from elsewhere. */
export const wantsOutsidePictures = (html: string): boolean =>
  /url\(["'\s]*https?:/i.test(html) || outsideIn(read(html)).length > 0

const coloured = '[bgcolor], [background], [color], [style*="color" i], [style*="background" i]'

/** Whether a mail chose colours. One that has none is written on the page around it, light or dark. */
export function hasOwnColours(html: string): boolean {
  const body = read(html)
  const sheets = [...body.querySelectorAll('style')]
  return (
    body.querySelector(coloured) !== null ||
    sheets.some(({ textContent }) => /color|background/i.test(textContent ?? ''))
  )
}

/**
 * A whole page around a cleaned mail, whose policy loads nothing that somebody else could count. Nor are the servers of
 * its links looked up before somebody presses one: their names alone could say who reads.
 */
export function mailPage(
  html: string,
  { pictures = {}, hasOutsidePictures, earlierLabel, isDark }: PageOptions = {},
): string {
  const body = read(withPictures(html, pictures))
  if (!hasOutsidePictures) dropOutside(body)
  // What was cleaned out of them leads back to this page.
  for (const picture of body.querySelectorAll('img[src="#"]')) picture.removeAttribute('src')
  nameLinks(body)
  if (earlierLabel) foldEarlier(body, earlierLabel)
  const look = hasOwnColours(html)
    ? 'html{color-scheme:light;background:#fff}body{padding:12px;color:#111827}'
    : `html{color-scheme:${isDark ? 'dark' : 'light'}}body{padding:1px 0;color:${isDark ? '#e5e7eb' : '#111827'}}body>:first-child{margin-top:0}body>:last-child{margin-bottom:0}${isDark ? 'a{color:#93b4f8}' : ''}`
  const images = hasOutsidePictures ? 'data: https: http:' : 'data:'
  return `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src ${images}; style-src 'unsafe-inline'"><meta name="referrer" content="no-referrer"><meta http-equiv="x-dns-prefetch-control" content="off"><base target="_blank"><style>
body{margin:0;font:14px/1.5 Inter,system-ui,sans-serif;overflow-wrap:anywhere;overflow-x:auto}
${look}
summary{width:fit-content;margin:8px 0;padding:0 8px;border-radius:4px;background:#8883;list-style:none;cursor:pointer}
img{max-width:100%;height:auto}pre{white-space:pre-wrap}blockquote{margin:0 0 0 8px;padding-left:12px;border-left:2px solid #d1d5db}
</style></head><body dir="auto">${body.innerHTML}</body></html>`
}

/**
 * The policy would hold them back as well, with a complaint for each. Taken out of the page, never out of its text: what
 * a mail says can look like an attribute, and cutting there would let out what stands within the next one.
 */
function dropOutside(body: HTMLElement): void {
  for (const { element, name } of outsideIn(body)) element.removeAttribute(name)
}
