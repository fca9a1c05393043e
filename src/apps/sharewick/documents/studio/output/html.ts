import { type RichMark, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { escapeHtml } from '#lib/text.ts'
import type { ResolvedSignatory } from './signatories.ts'

/** A document's body as HTML. Nothing that a text says can become a part of the page. */
export function nodeToHtml(node: RichNode): string {
  const inner = (node.content ?? []).map(nodeToHtml).join('')
  const open = (tag: string) => {
    const align = textAttribute(node, 'textAlign')
    const known = align && /^(left|center|right|justify)$/.test(align)
    return known ? `<${tag} style="text-align:${align}">` : `<${tag}>`
  }
  switch (node.type) {
    case 'paragraph':
      return `${open('p')}${inner || '&nbsp;'}</p>`
    case 'heading': {
      const tag = `h${Math.min(6, Math.max(1, Number(node.attrs?.level ?? 2) || 2))}`
      return `${open(tag)}${inner}</${tag}>`
    }
    case 'bulletList':
      return `<ul>${inner}</ul>`
    case 'orderedList':
      return `<ol>${inner}</ol>`
    case 'listItem':
      return `<li>${inner}</li>`
    case 'blockquote':
      return `<blockquote>${inner}</blockquote>`
    case 'horizontalRule':
      return '<hr/>'
    case 'hardBreak':
      return '<br/>'
    case 'codeBlock':
      return `<pre><code>${inner}</code></pre>`
    case 'patternly_variable':
    case 'patternlyVariable':
      return `<span class="ptn-var">{{${escapeHtml(textAttribute(node, 'key') ?? '')}}}</span>`
    case 'text':
      return wrapHtmlMarks(escapeHtml(node.text ?? ''), node.marks)
    default:
      return inner
  }
}

const tags: Record<string, string> = {
  bold: 'strong',
  strong: 'strong',
  italic: 'em',
  em: 'em',
  underline: 'u',
  strike: 's',
  code: 'code',
}

/** The first mark is the innermost. */
export const wrapHtmlMarks = (html: string, marks: readonly RichMark[] = []): string =>
  marks.reduce((inner, { type, attrs }) => {
    if (type === 'link') {
      // Only what leads to the web or to mail; an address could also run something.
      const address = safeLink(attrs?.href) ?? '#'
      return `<a href="${escapeHtml(address)}" rel="noreferrer">${inner}</a>`
    }
    return tags[type] ? `<${tags[type]}>${inner}</${tags[type]}>` : inner
  }, html)

export function signatureBlocksHtml(signatories: readonly ResolvedSignatory[]): string {
  if (signatories.length === 0) return ''
  const label = (html: string) => `<div class="ptn-sig-label">${html}</div>`
  const line = '<div class="ptn-sig-line"></div>'
  const strong = (text: string) => `<strong>${escapeHtml(text)}</strong>`
  const blocks = signatories.map(({ key, name, role, title, entity }) => {
    const person = strong(name || key)
    const rows =
      title || entity
        ? [
            entity && label(`For and on behalf of ${strong(entity)}`),
            line,
            label(`Name: ${person}`),
            title && label(`Title: ${escapeHtml(title)}`),
          ]
        : [line, label(role ? `${person} — ${escapeHtml(role)}` : person)]
    return `<div class="ptn-sig-block">${[...rows, label(`Date: ${'_'.repeat(18)}`)].filter(Boolean).join('')}</div>`
  })
  return `<div class="ptn-signatures"><h2>Signatures</h2>${blocks.join('')}</div>`
}

/** How an agreement looks, beside what all papers have in common. */
export const agreementStyle = `
h1, h3 { text-align: center } h1 { text-transform: uppercase } h3 { color: #4b5563 }
p, li { text-align: justify }
ol { list-style-type: lower-alpha }
hr { break-after: page; border: 0; margin: 0 }
@media screen { hr { border-top: .3mm dashed #b6bcc8; margin: 6mm 0 } }
.ptn-var { white-space: nowrap }
.ptn-signatures { margin-top: 8mm }
.ptn-sig-block { display: inline-block; vertical-align: top; width: 45%; margin: 4mm 2% 0; break-inside: avoid }
.ptn-sig-line { height: 14mm; border-bottom: .25mm solid; margin-bottom: 1.5mm }
.ptn-sig-label { font-size: 9pt; color: #4b5563; margin-top: 1mm } .ptn-sig-label strong { color: #000 }`
