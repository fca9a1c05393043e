import { raisedSigns } from '#lib/richText/raisedSigns.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

const rubbish =
  'script, style, meta, link, title, xml, template, noscript, iframe, object, svg, button, input, select, textarea, nav'

export const pictureMark = () => `\uE000${crypto.randomUUID()}\uE000`

export interface PastedPicture {
  /** With `load` it only says what is on its way. */
  file: File
  load?: () => Promise<File>
  /** Stands in the text where the picture goes. */
  mark: string
}

/**
 * What people mean when they paste from a word processor or a web page: its headings, lists, tables,
 * links and emphasis, without its fonts, colours and hidden parts. Pictures stay by their address;
 * those that stand in the HTML itself are handed to `keep`, or left out.
 */
export function cleanPaste(html: string, keep?: (pictures: PastedPicture[]) => void): string {
  // From one of our own texts, which holds nothing else.
  if (html.includes('data-pm-slice')) return html
  // Inert: nothing in it runs or loads.
  const { body } = new DOMParser().parseFromString(html.replace(/<\/?o:p[^>]*>/gi, ''), 'text/html')
  makeToDos(body)
  for (const element of body.querySelectorAll(rubbish)) element.remove()
  makeLists(body)
  for (const element of body.querySelectorAll<HTMLElement>('*')) raise(element)
  for (const element of body.querySelectorAll<HTMLElement>('*')) clean(element)
  const pictures = [...body.querySelectorAll('img')]
  const embedded = pictures.filter(({ src }) => src.startsWith('data:'))
  if (keep) {
    const kept = embedded.flatMap((picture) => {
      const file = fileOf(picture)
      const mark = pictureMark()
      picture.replaceWith(file ? mark : '')
      return file ? [{ file, mark }] : []
    })
    if (kept.length > 0) keep(kept)
  } else for (const picture of pictures) picture.remove()
  return body.innerHTML
}

/** Whether a copied HTML says anything, or only holds the picture that was copied. */
export const hasWords = (html: string): boolean =>
  /\S/.test(new DOMParser().parseFromString(html, 'text/html').body.textContent)

/** Lists with boxes to tick, as other programs write them. What has no box among those stays a point. */
function makeToDos(body: HTMLElement) {
  const boxes = [...body.querySelectorAll<HTMLInputElement>('li input[type=checkbox]')]
  for (const box of boxes) {
    const { dataset } = box.closest('li')!
    dataset.type = 'taskItem'
    dataset.checked = String(box.checked)
  }
  const lists = new Set(boxes.map((box) => box.closest('li')!.parentElement!))
  for (const list of lists) {
    // Points can be copied without the list around them.
    if (!list.matches('ul, ol')) continue
    let current: HTMLElement | undefined
    for (const item of [...list.children] as HTMLElement[]) {
      const type = item.dataset.type ? 'taskList' : undefined
      if (!current || current.dataset.type !== type) {
        current = body.ownerDocument.createElement(type ? 'ul' : list.localName)
        if (type) current.dataset.type = type
        list.before(current)
      }
      current.append(item)
    }
    list.remove()
  }
}

function fileOf({ src, alt }: HTMLImageElement): File | undefined {
  const [, type = '', data = ''] = /^data:(image\/\w+);base64,(.+)$/s.exec(src) ?? []
  try {
    const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))
    return data ? new File([bytes], alt || 'Picture', { type }) : undefined
  } catch {
    return undefined
  }
}

function raise(element: HTMLElement) {
  const { localName, style } = element
  const isRaised = localName === 'sup' || style.verticalAlign === 'super'
  if (!isRaised && localName !== 'sub' && style.verticalAlign !== 'sub') return
  const signs = raisedSigns(element.textContent, isRaised ? 'sup' : 'sub')
  if (signs !== element.textContent) element.textContent = signs
}

function clean(element: HTMLElement) {
  const { style } = element
  const isHidden =
    style.display === 'none' ||
    style.visibility === 'hidden' ||
    /mso-hide:\s*all/i.test(styleOf(element))
  if (isHidden) return element.remove()
  if (element.localName === 'img') {
    const source = element.getAttribute('src') ?? ''
    // Files of the other machine, and the invisible pictures by which senders count readers.
    const isTiny = ['width', 'height'].some((side) => Number(element.getAttribute(side) ?? 99) <= 2)
    if (isTiny || !/^(https?:|data:image\/)/i.test(source)) element.remove()
    return
  }
  if (element.localName === 'a' && !safeLink(element.getAttribute('href'))) {
    return element.replaceWith(...element.childNodes)
  }
  // The text's own look decides on fonts and colours; meaning stays, as marks.
  const align = style.textAlign
  const weight = style.fontWeight
  const isHeading = element.closest('h1, h2, h3, h4, h5, h6, th') !== null
  const line = element.closest('a') ? '' : style.textDecoration || style.textDecorationLine
  const tags = [
    !isHeading && (/^bold/.test(weight) || Number(weight) >= 600) && 'strong',
    /italic|oblique/.test(style.fontStyle) && 'em',
    line.includes('underline') && 'u',
    line.includes('line-through') && 's',
  ]
  element.removeAttribute('style')
  if (/^(center|right|end|justify)$/.test(align)) element.style.textAlign = align
  for (const tag of tags) {
    if (!tag || element.localName === tag) continue
    const mark = element.ownerDocument.createElement(tag)
    mark.append(...element.childNodes)
    element.append(mark)
  }
  // Some wrap everything in a bold that isn't; headings are bold as they are.
  const isBold = element.localName === 'b' || element.localName === 'strong'
  if (isBold && (isHeading || /^(normal|[1-4]00)$/.test(weight))) {
    element.replaceWith(...element.childNodes)
  }
}

const styleOf = (element: Element) => element.getAttribute('style') ?? ''
const levelOf = (element: Element) =>
  Number(/mso-list:[^;]*\blevel(\d)/i.exec(styleOf(element))?.[1] ?? 0)

/** Word processors write lists as paragraphs with a mark in front; here they become lists. */
function makeLists(body: HTMLElement) {
  /** The lists that are open, the innermost last. */
  let open: { level: number; list: HTMLElement }[] = []
  let last: Element | undefined
  for (const line of body.querySelectorAll('p, h1, h2, h3, h4, h5, h6')) {
    const level = levelOf(line)
    const mark = [...line.querySelectorAll('span')].find((span) =>
      /mso-list:\s*ignore/i.test(styleOf(span)),
    )
    if (!level || !mark) continue
    if (!last || line.previousElementSibling !== last) open = []
    const kind = /[\p{L}\d]\s*[.)]/u.test(mark.textContent ?? '') ? 'ol' : 'ul'
    mark.remove()
    open = open.filter((outer) => outer.level <= level)
    let current = open.at(-1)
    if (
      !current ||
      current.level < level ||
      (current.list.localName !== kind && open.length === 1)
    ) {
      const list = body.ownerDocument.createElement(kind)
      const parent = current && current.level < level ? current.list.lastElementChild : undefined
      if (parent) parent.append(list)
      else {
        line.before(list)
        open = []
      }
      current = { level, list }
      open.push(current)
    }
    const item = body.ownerDocument.createElement('li')
    const text = body.ownerDocument.createElement('p')
    text.append(...line.childNodes)
    item.append(text)
    current.list.append(item)
    line.remove()
    last = open[0]!.list
  }
}
