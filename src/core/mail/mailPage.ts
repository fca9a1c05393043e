interface PageOptions {
  /** Those that came with the mail, by their ids, as data addresses. */
  pictures?: Readonly<Record<string, string>>
  /** Lets pictures be loaded from outside, which tells their senders that the mail was read, when and from where. */
  hasOutsidePictures?: boolean
}

/** Whether a cleaned mail would load something from elsewhere. */
export const wantsOutsidePictures = (html: string): boolean =>
  /<(img|table|td|th|tr|body|div|video|source)\b[^>]*\s(src|srcset|background|poster)\s*=\s*["']?\s*https?:/i.test(
    html,
  ) || /url\(\s*["']?\s*https?:/i.test(html)

/**
 * A whole page around a cleaned mail, whose policy loads nothing that somebody else could count. Nor are the servers of
 * its links looked up before somebody presses one: their names alone could say who reads.
 */
export function mailPage(
  html: string,
  { pictures = {}, hasOutsidePictures }: PageOptions = {},
): string {
  const shown = html.replace(/\bcid:([^"'\s>)]+)/gi, (whole, id: string) => {
    const picture = pictures[id] ?? pictures[decoded(id)]
    return picture?.startsWith('data:image/') ? picture : whole
  })
  const page = hasOutsidePictures ? shown : withoutOutside(shown)
  const images = hasOutsidePictures ? 'data: https: http:' : 'data:'
  return `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src ${images}; style-src 'unsafe-inline'"><meta name="referrer" content="no-referrer"><meta http-equiv="x-dns-prefetch-control" content="off"><base target="_blank"><style>
html{color-scheme:light;background:#fff}
body{margin:0;padding:12px;font:14px/1.5 Inter,system-ui,sans-serif;color:#111827;overflow-wrap:anywhere;overflow-x:auto}
img{max-width:100%;height:auto}pre{white-space:pre-wrap}blockquote{margin:0 0 0 8px;padding-left:12px;border-left:2px solid #d1d5db}
</style></head><body dir="auto">${page}</body></html>`
}

/**
 * The policy would hold them back as well, with a complaint for each. Taken out of the page, never out of its text: what
 * a mail says can look like an attribute, and cutting there would let out what stands within the next one.
 */
function withoutOutside(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const names = ['src', 'srcset', 'background', 'poster']
  for (const element of body.querySelectorAll(names.map((name) => `[${name}]`).join())) {
    for (const name of names) {
      if (/https?:/i.test(element.getAttribute(name) ?? '')) element.removeAttribute(name)
    }
  }
  return body.innerHTML
}

const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
