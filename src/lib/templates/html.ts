/*
 * Turns a tree of rich-text nodes into HTML, as a fragment or as a whole page. The tree is walked
 * from the leaves up: renderNodeHtml joins its children's HTML, then puts the node's own tag
 * around it. renderTemplateHtml sets that fragment between a title and a style sheet, and
 * appendSignatureBlocks works on the finished string, so it comes last. Fields that are still
 * nodes show as their key in braces; filling them in has to happen before.
 */
import { isRightToLeftLanguage } from '#lib/papers/direction.ts'
import {
  type RichDocument,
  type RichMark,
  type RichNode,
  textAttribute,
} from '#lib/richText/document.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { escapeHtml } from '#lib/text.ts'
import { isVariable } from './variable.ts'

/** Somebody who signs a document below its text. */
export interface SigningParty {
  /**
   * Printed in place of the name when that is empty.
   */
  key: string
  name: string
  email?: string
  role?: string
}

/** A text as HTML. Nothing that it says can become a part of the page. */
export function renderNodeHtml(node: RichNode): string {
  // Done before the type is looked at, so a node of an unknown type still passes its content on; a
  // leaf gives an empty string.
  const inner = (node.content ?? []).map(renderNodeHtml).join('')
  const open = (tag: string) => {
    const align = textAttribute(node, 'textAlign')
    // The pattern is anchored at both ends, so "center; color:red" fails and the tag is written
    // without a style.
    const known = align && /^(left|center|right|justify)$/.test(align)
    return known ? `<${tag} style="text-align:${align}">` : `<${tag}>`
  }
  // Stands before the switch because a field goes by two type names. Its children, if it has some,
  // are dropped.
  if (isVariable(node)) {
    return `<span class="ptn-var">{{${escapeHtml(textAttribute(node, 'key') ?? '')}}}</span>`
  }
  switch (node.type) {
    case 'paragraph':
      // A paragraph with nothing in it would collapse to no height, so a no-break space keeps the
      // blank line.
      return `${open('p')}${inner || '&nbsp;'}</p>`
    case 'heading': {
      const tag = `h${headingLevel(node)}`
      return `${open(tag)}${inner}</${tag}>`
    }
    case 'bulletList':
      return `<ul>${inner}</ul>`
    case 'orderedList': {
      const start = listStart(node)
      // HTML counts from 1 by itself, so only another start, such as 5 or 0, is written out.
      return `<ol${start === 1 ? '' : ` start="${start}"`}>${inner}</ol>`
    }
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
    case 'text':
      // Escaping comes first; after the marks it would turn their own tags into visible text.
      return wrapHtmlMarks(escapeHtml(node.text ?? ''), node.marks)
    default:
      // The outermost "doc" node ends here too, as it has no tag of its own.
      return inner
  }
}

export const renderTemplateBodyHtml = (body: RichDocument): string => renderNodeHtml(body)

/** From 1 to 6; 2 where it doesn't say. */
export function headingLevel({ attrs }: RichNode): number {
  const level = Number(attrs?.level ?? 2)
  // 0 becomes 1, 9 becomes 6, 3.7 becomes 3, and "abc" becomes 2.
  return Math.min(6, Math.max(1, Number.isNaN(level) ? 2 : Math.trunc(level)))
}

/** With which number a list begins. */
export function listStart({ attrs }: RichNode): number {
  const start = Number(attrs?.start ?? 1)
  // "7" gives 7 and 0 stays 0, while -3, 2.5 and "x" give 1.
  return Number.isSafeInteger(start) && start >= 0 ? start : 1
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
    // Bold followed by italic puts strong inside em. A mark that the table doesn't know leaves the
    // words as they are.
    return tags[type] ? `<${tags[type]}>${inner}</${tags[type]}>` : inner
  }, html)

interface PageOptions {
  title: string
  language?: string
  /** As CSS names it: "a4", "letter". */
  pageSize?: string
}

/**
 * A printer takes its margins from the page rule, which a screen ignores, so the body repeats the
 * same 24mm and 20mm as padding there. Change the two together.
 */
const style = (pageSize: string, isRightToLeft: boolean) => `
@page { size: ${pageSize}; margin: 24mm 20mm; }
body { font-family: 'Times New Roman', Georgia, serif; color: #111; line-height: 1.55; font-size: 12pt; }
h1 { font-size: 22pt; margin: 0 0 12pt; }
h2 { font-size: 16pt; margin: 16pt 0 8pt; border-bottom: 1px solid #ddd; padding-bottom: 4pt; }
h3 { font-size: 13pt; margin: 12pt 0 6pt; }
p { margin: 0 0 8pt; text-align: justify; }
ul, ol { margin: 0 0 8pt 20pt; }
li { margin-bottom: 4pt; }
blockquote { border-${isRightToLeft ? 'right' : 'left'}: 3px solid #999; padding: 4pt 12pt; color: #444; margin: 8pt 0; }
hr { border: none; border-top: 1px solid #ccc; margin: 14pt 0; }
code, pre { font-family: 'Courier New', monospace; background: #f5f5f5; padding: 1pt 4pt; border-radius: 2pt; }
a { color: #1a5fb4; text-decoration: underline; }
.ptn-var { background: #fff3cd; padding: 0 2pt; border-radius: 2pt; color: #6b4d00; }
.ptn-cover { text-align: center; margin-bottom: 24pt; }
.ptn-cover h1 { font-size: 26pt; }
.ptn-meta { color: #555; font-size: 10pt; }
.ptn-signatures { margin-top: 36pt; page-break-inside: avoid; }
.ptn-sig-block { display: inline-block; width: 45%; margin: 12pt 2%; vertical-align: top; }
.ptn-sig-line { border-bottom: 1px solid #333; height: 28pt; margin-bottom: 4pt; }
.ptn-sig-label { font-size: 10pt; color: #555; }
@media screen {
  html { background: rgb(128 128 128 / 12%); }
  body { box-sizing: border-box; width: 210mm; max-width: 100%; min-height: 297mm; padding: 24mm 20mm; margin: 8mm auto; background: #fff; }
}
@media screen and (max-width: 210mm) { body { margin: 0; padding: 8mm 5mm; } }
`

/** A document as a page of its own, to keep or to print. It loads nothing and runs nothing. */
export function renderTemplateHtml(
  body: RichDocument,
  { title, language = 'en', pageSize = 'a4' }: PageOptions,
): string {
  const isRightToLeft = isRightToLeftLanguage(language)
  // The policy has to allow inline styles: the style sheet and the text-align attributes of
  // aligned paragraphs are both inline, and would be ignored otherwise.
  return `<!doctype html>
<html lang="${escapeHtml(language)}" dir="${isRightToLeft ? 'rtl' : 'ltr'}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${escapeHtml(title)}</title>
<style>${style(pageSize, isRightToLeft)}</style>
</head>
<body>
<div class="ptn-cover"><h1>${escapeHtml(title)}</h1></div>
${renderTemplateBodyHtml(body)}
</body>
</html>`
}

/** The same page with a place for everyone to sign. */
export function appendSignatureBlocks(html: string, parties: readonly SigningParty[]): string {
  // Without parties there is no "Signatures" heading either.
  if (parties.length === 0) return html
  const blocks = parties.map(
    ({ key, name, role }) => `<div class="ptn-sig-block">
<div class="ptn-sig-line"></div>
<div class="ptn-sig-label"><strong>${escapeHtml(name || key)}</strong>${role ? ` — ${escapeHtml(role)}` : ''}</div>
<div class="ptn-sig-label">Date: ${'_'.repeat(18)}</div>
</div>`,
  )
  const section = `<div class="ptn-signatures"><h2>Signatures</h2>${blocks.join('')}</div>\n`
  // Needs a whole page, not a fragment from renderNodeHtml. Texts are escaped there, so a body tag
  // that somebody typed isn't taken for the page's own.
  const end = html.indexOf('</body>')
  return html.slice(0, end) + section + html.slice(end)
}
