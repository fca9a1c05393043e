import {
  emptyDocument,
  type RichDocument,
  type RichMark,
  type RichNode,
} from '#lib/richText/document.ts'
import { raisedSigns } from '#lib/richText/raisedSigns.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

/** One block of a page that is read from Markdown. */
export interface ContentBlock {
  type: string
  content: Record<string, unknown>
  /** How deep a line of a list stands. */
  indent?: number
  /** How deep any other line stands: below an item of a list, it belongs to that. */
  inset?: number
}

interface MarkdownPage {
  title: string
  icon?: string
  blocks: ContentBlock[]
}

/** The title of a page whose Markdown names none. */
export const untitled = 'Imported Document'

/** Reads Markdown as a page. A file's line ends have to be line feeds alone. */
export function markdownToBlocks(
  markdown: string,
  { keepFirstH1 = false }: { keepFirstH1?: boolean } = {},
): MarkdownPage {
  const { facts, body } = partFrontMatter(markdown)
  const kept = new Map<string, ContentBlock>()
  const keep = (kind: string, at: number, block: ContentBlock) => {
    const name = `__${kind}_BLOCK_${at}__`
    kept.set(name, block)
    return name
  }
  let [codes, images] = [0, 0]
  const withoutCode = body.replace(
    /(`{3,20})(\w*)\n([\s\S]*?)\1/g,
    (_, _fence: string, language: string, code: string) =>
      keep('CODE', codes++, {
        type: 'code',
        content: { code: code.trim(), language: language || 'text' },
      }),
  )
  const withoutTables = takeTables(withoutCode, (at, table) => keep('TABLE', at, table))
  const text = withoutTables.replace(
    /!\[([^\]]{0,1000})\]\(([^)]+)\)/g,
    (_, alt: string, url: string) =>
      keep('IMAGE', images++, { type: 'image', content: { url, alt, caption: alt } }),
  )

  let title = facts.get('title') ?? ''
  let icon = facts.get('icon')
  let isNamed = title !== ''
  const blocks: ContentBlock[] = []
  let quoted: string[] = []
  const endQuote = () => {
    if (quoted.length > 0) blocks.push(quoteOf(quoted))
    quoted = []
  }
  for (const line of text.split('\n').flatMap(partLine)) {
    const [name] = /^__(?:CODE|TABLE|IMAGE)_BLOCK_\d+__/.exec(line.trim()) ?? []
    const block = name ? kept.get(name) : readLine(line)
    const inset = depthOf(line)
    if (block?.type === 'heading1' && !title && !keepFirstH1) {
      title = String(block.content.text)
      const [, sign, rest] = /^(\p{Emoji})\s+(.+)$/u.exec(title) ?? []
      if (sign && rest) [icon, title] = [sign, rest]
    } else if (isNamed && blocks.length === 0 && block?.content.text === title) {
      // The title that the file names above its text stands there once more.
      isNamed = false
    } else if (block?.type === 'quote') quoted.push(String(block.content.text))
    else {
      endQuote()
      if (block) blocks.push(inset > 0 && !listKinds[block.type] ? { ...block, inset } : block)
    }
  }
  endQuote()
  return { title: title || untitled, icon: icon || undefined, blocks }
}

function partFrontMatter(markdown: string) {
  const [all = '', lines = ''] = /^---\n((?:.*\n)*?)---\n/.exec(markdown) ?? []
  const facts = new Map<string, string>()
  for (const line of lines.split('\n')) {
    const colon = line.indexOf(':')
    if (colon < 1) continue
    const value = line.slice(colon + 1).trim()
    facts.set(line.slice(0, colon).trim(), /^(["'])(.*)\1$/.exec(value)?.[2] ?? value)
  }
  return { facts, body: markdown.slice(all.length) }
}

/** Gives a picture or code within a line a line of its own, so that the words around it stay. */
function partLine(line: string): string[] {
  const parts = line.split(/(__(?:CODE|IMAGE)_BLOCK_\d+__)/)
  if (parts.length === 1) return parts
  const [, lead = '', sign] = /^(\s*)((?:[-*]|\d+\.)\s)?/.exec(line) ?? []
  return parts
    .filter((part) => !/^\s*(?:[-*>]|\d+\.)?\s*$/.test(part))
    .map((part, i) => (i > 0 && sign ? `${lead}  ` : lead) + part.trimStart())
}

// ---------------------------------------------------------------- tables

const isTableLine = (line = '') => /(?<!\\)\|/.test(line)
const cellsOf = (line: string) =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))

function alignmentsOf(line: string): (string | null)[] | undefined {
  const cells = cellsOf(line)
  if (!cells.every((cell) => /^:?-+:?$/.test(cell))) return undefined
  return cells.map((cell) => {
    const [left, right] = [cell.startsWith(':'), cell.endsWith(':')]
    return left && right ? 'center' : right ? 'right' : left ? 'left' : null
  })
}

function takeTables(text: string, keep: (at: number, table: ContentBlock) => string): string {
  const lines = text.split('\n')
  const left: string[] = []
  let tables = 0
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    const next = lines[at + 1]
    const header = cellsOf(line)
    const alignments = isTableLine(line) && isTableLine(next) ? alignmentsOf(next!) : undefined
    if (alignments?.length !== header.length) {
      left.push(line)
      continue
    }
    const rows = [header]
    for (at += 2; isTableLine(lines[at]); at++) {
      const cells = cellsOf(lines[at]!)
      rows.push(header.map((_, column) => cells[column] ?? ''))
    }
    at--
    const html = rows.map((row) => row.map(formatInline))
    left.push(
      keep(tables++, { type: 'table', content: { rows, html, hasHeader: true, alignments } }),
    )
  }
  return left.join('\n')
}

// ---------------------------------------------------------------- lines

type Read = (match: string[]) => Omit<ContentBlock, 'indent'> | { type: string; text: string }

const depthOf = (line: string) => Math.floor((line.length - line.trimStart().length) / 2)

/** What a line is, by how it begins. The first that fits wins. */
const rules: [RegExp, Read][] = [
  [/^# (.*)$/, ([, text]) => ({ type: 'heading1', text: text!, level: 1 })],
  [/^## (.*)$/, ([, text]) => ({ type: 'heading2', text: text!, level: 2 })],
  [
    /^(#{4,6})\s+(.+)$/,
    ([, signs, text]) => ({ type: 'heading3', text: text!, level: signs!.length }),
  ],
  [/^### (.*)$/, ([, text]) => ({ type: 'heading3', text: text!, level: 3 })],
  [/^[-*_]{3,}$/, () => ({ type: 'divider', content: {} })],
  [
    /^[-*]\s*\[([ xX])\]\s*(.+)$/,
    ([, sign, text]) => ({ type: 'todo', text: text!, checked: sign !== ' ', isItem: true }),
  ],
  [/^[-*] (.*)$/, ([, text]) => ({ type: 'bullet', text: text!, isItem: true })],
  [/^\d+\.\s+(.+)$/, ([, text]) => ({ type: 'numbered', text: text!, isItem: true })],
  [/^> (.*)$/, ([, text]) => ({ type: 'quote', text: text! })],
  [/^(.+)$/, ([, text]) => ({ type: 'paragraph', text: text! })],
]

function readLine(line: string): ContentBlock | undefined {
  const trimmed = line.trim()
  for (const [pattern, read] of rules) {
    const match = pattern.exec(trimmed)
    if (!match) continue
    const found = read(match)
    if (!('text' in found)) return { ...found, indent: 0 }
    const { type, isItem, ...content } = found as { type: string; text: string; isItem?: boolean }
    const indent = isItem ? depthOf(line) : 0
    const html = formatInline(content.text)
    const depth = isItem && type !== 'todo' ? { indent } : {}
    return { type, content: { ...content, html, ...depth }, indent }
  }
  return undefined
}

function quoteOf(lines: string[]): ContentBlock {
  const [, attributes] = /^\[!callout((?:\s+\w+="(?:\\.|[^"\\])*")*)\s*\]\s*$/.exec(lines[0]!) ?? []
  const textOf = (held: string[]) => ({
    text: held.join('\n'),
    html: held.map(formatInline).join('<br>'),
  })
  if (attributes === undefined) return { type: 'quote', content: textOf(lines) }
  const attribute = (name: string) =>
    new RegExp(`\\s${name}="((?:\\\\.|[^"\\\\])*)"`)
      .exec(attributes)?.[1]
      ?.replace(/\\(["\\])/g, '$1')
  const content = {
    ...textOf(lines.slice(1)),
    icon: attribute('icon') ?? '💡',
    color: attribute('color') ?? 'default',
  }
  return { type: 'callout', content }
}

/** HTML as people write it into Markdown. Whatever else stands in such brackets is text: "ssh <user>@<host>". */
const noTag =
  /<(?!!--|\/?(?:a|abbr|b|big|blockquote|br|center|cite|code|del|details|dfn|div|em|font|h[1-6]|hr|i|img|ins|kbd|li|mark|ol|p|pre|q|s|samp|small|span|strike|strong|su[bp]|summary|table|tbody|t[dhr]|thead|u|ul|var)(?:[\s/][^<>]*)?>)/gi

const asHtmlText = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** The signs of a line as HTML. Other HTML in it stays as it is. */
function formatInline(text: string): string {
  /** Code and addresses, whose signs mean themselves. */
  const plain: string[] = []
  const set = (html: string) => `\u0000${plain.push(html) - 1}\u0000`
  return (
    text
      .replaceAll('\u0000', '')
      .replace(/`([^`\n]+)`/g, (_, code: string) => set(`<code>${asHtmlText(code)}</code>`))
      // As other programs write signs that mean nothing.
      .replace(/^(\d+)\\(?=[.)])/, '$1')
      .replace(/\\([\\`*_~#>[\].!|+-])/g, (_, sign: string) => set(asHtmlText(sign)))
      .replace(
        // An address may hold brackets in pairs, and a title behind it.
        /\]\(<?((?:[^()\n]|\([^()\n]*\))+?)>?(?:\s+"[^"\n]*")?\)/g,
        (_, target: string) => `](${set(asHtmlText(target))})`,
      )
      .replace(/<((?:https?:\/\/|mailto:)[^\s<>]+)>/gi, (_, target: string) => {
        const address = asHtmlText(target)
        return set(`<a href="${address}">${address}</a>`)
      })
      .replace(noTag, '&lt;')
      .replace(/\*\*(.+?)\*\*/g, '<strong>$1</strong>')
      .replace(/__(.+?)__/g, '<strong>$1</strong>')
      // "5*3*2" and "a * b * c" multiply.
      .replace(/(?<!\d)\*(?=\S)(.+?)(?<=\S)\*/g, '<em>$1</em>')
      .replace(/_(.+?)_/g, '<em>$1</em>')
      .replace(/~~(.+?)~~/g, '<s>$1</s>')
      .replace(/\[([^\]\n]{1,1000})\]\((.{1,10000}?)\)/g, '<a href="$2">$1</a>')
      .split('\u0000')
      .map((part, at) => (at % 2 === 1 ? plain[Number(part)] : part))
      .join('')
  )
}

// ---------------------------------------------------------------- to a document

const listKinds: Record<string, [list: string, item: string]> = {
  bullet: ['bulletList', 'listItem'],
  numbered: ['orderedList', 'listItem'],
  todo: ['taskList', 'taskItem'],
}

interface OpenList {
  kind: string
  indent: number
  items: RichNode[]
}

/**
 * Blocks as the document that a page stores. Their lists are flat unless they are to be nested by how deep
 * their lines stand.
 */
export function blocksToEditorDoc(
  blocks: readonly ContentBlock[],
  { isNested = false }: { isNested?: boolean } = {},
): RichDocument {
  const nodes: RichNode[] = []
  /** The list that the next item may join, after those in which it stands. */
  const open: OpenList[] = []
  for (const block of blocks) {
    const kind = listKinds[block.type]
    if (kind) {
      const [list, item] = kind
      const node: RichNode = {
        type: item,
        content: [holding('paragraph', inlineOf(block.content))],
      }
      if (block.type === 'todo') node.attrs = { checked: block.content.checked === true }
      const indent = isNested ? (block.indent ?? 0) : 0
      while (open.length > 1 && open.at(-1)!.indent > indent) open.pop()
      const last = open.at(-1)
      if (last && last.indent >= indent) {
        if (last.kind === block.type) {
          last.indent = indent
          last.items.push(node)
          continue
        }
        open.pop()
      }
      const items = [node]
      const around = open.at(-1)?.items.at(-1)?.content ?? nodes
      around.push({ type: list, content: items })
      open.push({ kind: block.type, indent, items })
    } else {
      const node = nodeOf(block)
      const inset = isNested ? (block.inset ?? 0) : 0
      while (open.length > 0 && open.at(-1)!.indent >= inset) open.pop()
      const around = open.at(-1)?.items.at(-1)?.content ?? nodes
      if (node) around.push(node)
    }
  }
  return nodes.length > 0 ? { type: 'doc', content: nodes } : emptyDocument
}

const holding = (type: string, content: RichNode[], attrs?: Record<string, unknown>): RichNode => ({
  type,
  ...(attrs && { attrs }),
  ...(content.length > 0 && { content }),
})

const textIn = (value: unknown) => (typeof value === 'string' ? value : '')

function nodeOf({ type, content }: ContentBlock): RichNode | undefined {
  const inline = () => inlineOf(content)
  switch (type) {
    case 'heading1':
    case 'heading2':
    case 'heading3': {
      const named = Number(content.level)
      const level =
        Number.isInteger(named) && named >= 1 && named <= 6 ? named : Number(type.at(-1))
      return holding('heading', inline(), { level })
    }
    case 'paragraph':
      return holding('paragraph', inline())
    case 'quote':
      return holding('blockquote', [holding('paragraph', inline())])
    case 'divider':
      return { type: 'horizontalRule' }
    case 'code': {
      const code = textIn(content.code)
      const language = textIn(content.language) || 'plaintext'
      return holding('codeBlock', code ? [{ type: 'text', text: code }] : [], { language })
    }
    case 'image': {
      const src = textIn(content.url)
      const attrs = { src, alt: textIn(content.alt), title: textIn(content.caption) || null }
      return src ? { type: 'image', attrs } : undefined
    }
    case 'callout': {
      const icon = content.icon === undefined ? '💡' : content.icon
      return holding('callout', inline(), { icon, color: textIn(content.color) || 'default' })
    }
    case 'table':
      return tableOf(content)
    default: {
      const held = inline()
      return held.length > 0 ? holding('paragraph', held) : undefined
    }
  }
}

function tableOf({ rows, html, hasHeader }: Record<string, unknown>): RichNode | undefined {
  const lines = Array.isArray(rows) ? (rows as unknown[][]) : []
  if (lines.length === 0) return undefined
  const formatted = Array.isArray(html) ? (html as unknown[][]) : []
  return holding(
    'table',
    lines.map((cells, row) =>
      holding(
        'tableRow',
        cells.map((text, column) =>
          holding(
            row === 0 && hasHeader !== false ? 'tableHeader' : 'tableCell',
            [holding('paragraph', inlineOf({ text, html: formatted[row]?.[column] }))],
            { colspan: 1, rowspan: 1, colwidth: null },
          ),
        ),
      ),
    ),
  )
}

function inlineOf({ html, text }: Record<string, unknown>): RichNode[] {
  if (textIn(html)) return htmlToInline(textIn(html))
  return textIn(text) ? [{ type: 'text', text: textIn(text) }] : []
}

const marksByTag: Record<string, string> = {
  strong: 'bold',
  b: 'bold',
  em: 'italic',
  i: 'italic',
  code: 'code',
  s: 'strike',
  del: 'strike',
}

function htmlToInline(html: string): RichNode[] {
  if (typeof DOMParser === 'undefined') {
    const text = html.replace(/<[^>]*>/g, '')
    return text ? [{ type: 'text', text }] : []
  }
  // Inert: nothing in it runs or loads.
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  const nodes: RichNode[] = []
  const walk = (parent: Node, marks: RichMark[]) => {
    for (const child of parent.childNodes) {
      if (child.nodeType === 3) {
        if (!child.nodeValue) continue
        const tag = parent.nodeName.toLowerCase()
        // Code stands alone in the editor: no other mark goes with it.
        const code = marks.filter(({ type }) => type === 'code').slice(0, 1)
        const held = code.length > 0 ? code : marks
        nodes.push({
          type: 'text',
          text:
            tag === 'sup' || tag === 'sub' ? raisedSigns(child.nodeValue, tag) : child.nodeValue,
          ...(held.length > 0 && { marks: held }),
        })
      } else if (child.nodeType === 1) {
        const element = child as Element
        const tag = element.localName
        const href = tag === 'a' ? safeLink(element.getAttribute('href')) : undefined
        const mark = href ? { type: 'link', attrs: { href } } : { type: marksByTag[tag] ?? '' }
        if (tag === 'br') nodes.push({ type: 'hardBreak' })
        else {
          const isHeld = !mark.type || marks.some(({ type }) => type === mark.type)
          walk(element, isHeld ? marks : [...marks, mark])
        }
      }
    }
  }
  walk(body, [])
  return nodes
}
