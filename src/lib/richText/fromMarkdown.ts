import { emptyDocument, type RichDocument, type RichMark, type RichNode } from './document.ts'
import { safeLink } from './safeLink.ts'

/** Reads Markdown as a rich text: headings, lists, tables, quotes, code, links and emphasis. */
export function fromMarkdown(markdown: string): RichDocument {
  const content = blocksIn(markdown.replace(/\r\n?/g, '\n').split('\n'))
  return content.length > 0 ? { type: 'doc', content } : emptyDocument
}

const fence = /^\s{0,3}(`{3,}|~{3,})\s*([\w+#.-]*)/
const heading = /^\s{0,3}(#{1,6})\s+(.*?)\s*#*$/
const rule = /^\s{0,3}([-*_])(\s*\1){2,}\s*$/
const item = /^(\s*)([-*+]|\d{1,9}[.)])(?:\s+|$)(.*)$/
const quote = /^\s{0,3}>\s?/
const columnRule = /^\s*\|?\s*:?-+:?\s*(\|\s*:?-+:?\s*)*\|?\s*$/

const isBlank = (line: string | undefined) => !line?.trim()
const startsBlock = (line: string) =>
  [fence, heading, rule, item, quote].some((pattern) => pattern.test(line))

/** Nobody writes quotes and lists this deep in each other; what goes on deeper is plain text. */
const deepest = 20

function blocksIn(lines: readonly string[], depth = 0): RichNode[] {
  const blocks: RichNode[] = []
  for (let at = 0; at < lines.length; ) {
    const line = lines[at]!
    if (isBlank(line)) {
      at += 1
      continue
    }
    const [block, next] =
      codeAt(lines, at) ??
      headingAt(line, at) ??
      (depth < deepest ? (quoteAt(lines, at, depth) ?? listAt(lines, at, depth)) : undefined) ??
      tableAt(lines, at) ??
      paragraphAt(lines, at)
    blocks.push(block)
    at = next
  }
  return blocks
}

/** A block and the line after it. */
type Found = [block: RichNode, next: number]

function codeAt(lines: readonly string[], at: number): Found | undefined {
  const [, sign, language] = fence.exec(lines[at]!) ?? []
  if (!sign) return undefined
  let end = at + 1
  while (end < lines.length && !lines[end]!.trim().startsWith(sign)) end += 1
  const text = lines.slice(at + 1, end).join('\n')
  const attrs = { language: language || 'plaintext' }
  return [{ type: 'codeBlock', attrs, ...(text && { content: [{ type: 'text', text }] }) }, end + 1]
}

function headingAt(line: string, at: number): Found | undefined {
  if (rule.test(line)) return [{ type: 'horizontalRule' }, at + 1]
  const [, signs, text] = heading.exec(line) ?? []
  return signs
    ? [{ ...withText('heading', text!), attrs: { level: signs.length } }, at + 1]
    : undefined
}

function quoteAt(lines: readonly string[], at: number, depth: number): Found | undefined {
  let end = at
  while (quote.test(lines[end] ?? '')) end += 1
  if (end === at) return undefined
  const inner = blocksIn(
    lines.slice(at, end).map((line) => line.replace(quote, '')),
    depth + 1,
  )
  return [{ type: 'blockquote', content: filled(inner) }, end]
}

/** What stands at least as far in as the item's own text belongs to it. */
function listAt(lines: readonly string[], at: number, depth: number): Found | undefined {
  const first = item.exec(lines[at]!)
  if (!first) return undefined
  const kindOf = (sign: string) => (/\d/.test(sign) ? 'orderedList' : 'bulletList')
  const edge = first[1]!.length
  const kind = kindOf(first[2]!)
  const items: { text: string; lines: string[] }[] = []
  let next = at
  while (next < lines.length) {
    const found = item.exec(lines[next]!)
    if (!found || found[1]!.length > edge + 1 || kindOf(found[2]!) !== kind) break
    const inside = edge + found[2]!.length + 1
    const own = [found[3]!]
    next += 1
    while (next < lines.length) {
      const line = lines[next]!
      const depth = line.length - line.trimStart().length
      if (isBlank(line)) {
        const after = lines[next + 1] ?? ''
        if (
          isBlank(after) ||
          after.length - after.trimStart().length < Math.min(inside, edge + 2)
        ) {
          break
        }
      } else if (depth < edge + 2 && (depth <= edge ? startsBlock(line) : item.test(line))) break
      own.push(line.slice(Math.min(depth, inside)))
      next += 1
    }
    items.push({ text: found[3]!, lines: own })
    // One blank line between two items doesn't end the list.
    if (isBlank(lines[next]) && item.test(lines[next + 1] ?? '')) next += 1
  }
  const ticks = items.map(({ text }) => /^\[([ xX])\]\s+/.exec(text))
  if (kind === 'bulletList' && ticks.every(Boolean)) {
    const content = items.map(({ lines: own }, i) => ({
      type: 'taskItem',
      attrs: { checked: ticks[i]![1] !== ' ' },
      content: itemContent([own[0]!.slice(ticks[i]![0].length), ...own.slice(1)], depth),
    }))
    return [{ type: 'taskList', content }, next]
  }
  const content = items.map(({ lines: own }) => ({
    type: 'listItem',
    content: itemContent(own, depth),
  }))
  const start = Number.parseInt(first[2]!, 10)
  return [{ type: kind, ...(start > 1 && { attrs: { start } }), content }, next]
}

/** An item begins with a line of text, whatever else it holds. */
function itemContent(lines: string[], depth: number): RichNode[] {
  const blocks = blocksIn(lines, depth + 1)
  return blocks[0]?.type === 'paragraph' ? blocks : [{ type: 'paragraph' }, ...blocks]
}

function tableAt(lines: readonly string[], at: number): Found | undefined {
  if (!lines[at]!.includes('|') || !columnRule.test(lines[at + 1] ?? '')) return undefined
  const cellsOf = (line: string) =>
    line
      .trim()
      .replace(/^\||(?<!\\)\|$/g, '')
      .split(/(?<!\\)\|/)
      .map((cell) => cell.trim().replaceAll('\\|', '|'))
  const aligns = cellsOf(lines[at + 1]!).map((cell) =>
    cell.endsWith(':') ? (cell.startsWith(':') ? 'center' : 'right') : undefined,
  )
  const rowOf = (line: string, type: string): RichNode => {
    const cells = cellsOf(line)
    const content = aligns.map((textAlign, column) => ({
      type,
      content: [
        {
          ...withText('paragraph', (cells[column] ?? '').replace(/<br\s*\/?>/gi, '\\\n')),
          ...(textAlign && { attrs: { textAlign } }),
        },
      ],
    }))
    return { type: 'tableRow', content }
  }
  let end = at + 2
  while (!isBlank(lines[end]) && lines[end]!.includes('|')) end += 1
  const rows = lines.slice(at + 2, end).map((line) => rowOf(line, 'tableCell'))
  // Markdown has no table without a head; an empty one means that.
  const head =
    /[^\s|]/.test(lines[at]!) || rows.length === 0 ? [rowOf(lines[at]!, 'tableHeader')] : []
  return [{ type: 'table', content: [...head, ...rows] }, end]
}

function paragraphAt(lines: readonly string[], at: number): Found {
  let end = at + 1
  while (!isBlank(lines[end]) && !startsBlock(lines[end]!)) end += 1
  return [withText('paragraph', lines.slice(at, end).join('\n').trim()), end]
}

const filled = (blocks: RichNode[]) => (blocks.length > 0 ? blocks : [{ type: 'paragraph' }])

function withText(type: string, markdown: string): RichNode {
  const content = inLine(markdown, [])
  return content.length > 0 ? { type, content } : { type }
}

interface Sign {
  pattern: RegExp
  mark: (found: RegExpExecArray) => RichMark | undefined
}

/**
 * Signs count only around words: "2 * 3 * 4", "5*3*2" and "snake_case_name" stay as they are. One behind a backslash is
 * a letter.
 */
export const emphasis: readonly [mark: string, pattern: RegExp][] = [
  ['bold', /(?<!\\)\*\*(?=\S)([\s\S]*?[^\s\\])\*\*(?!\*)/u],
  ['bold', /(?<![\p{L}\d_\\])__(?=\S)([\s\S]*?[^\s\\])__(?![\p{L}\d_])/u],
  ['strike', /(?<!\\)~~(?=\S)([\s\S]*?[^\s\\])~~/u],
  ['italic', /(?<![*\\\d])\*(?=[^\s*])([^*]*?[^\s*\\])\*(?!\*)/u],
  ['italic', /(?<![\p{L}\d_{\\])_(?=[^\s_])([^_]*?[^\s_\\])_(?![\p{L}\d_}])/u],
]

const signs: Sign[] = [
  ...emphasis.map(([type, pattern]) => ({ pattern, mark: () => ({ type }) })),
  {
    // Without an end to the words, a text full of brackets would take minutes.
    pattern: /(?<![!\\])\[([^\]]{1,1000})\]\(([^\s)]{1,10000})(?:\s+"[^"]*")?\)/,
    mark: ([, , address]) => {
      const href = safeLink(address)
      return href ? { type: 'link', attrs: { href } } : undefined
    },
  },
]

function inLine(markdown: string, marks: RichMark[]): RichNode[] {
  const nodes: RichNode[] = []
  let rest = markdown
  // Code first: what stands in it means nothing.
  for (let code = codeIn.exec(rest); code; code = codeIn.exec(rest)) {
    nodes.push(...emphasized(rest.slice(0, code.index), marks))
    nodes.push({ type: 'text', text: code[2]!.trim(), marks: [...marks, { type: 'code' }] })
    rest = rest.slice(code.index + code[0].length)
  }
  return [...nodes, ...emphasized(rest, marks)]
}

const codeIn = /(?<!\\)(`{1,9})([^`]+)\1(?!`)/

function emphasized(markdown: string, marks: RichMark[]): RichNode[] {
  const nodes: RichNode[] = []
  let rest = markdown
  for (let next = firstSign(rest); next; next = firstSign(rest)) {
    const { found, sign } = next
    const mark = sign.mark(found)
    nodes.push(...plain(rest.slice(0, found.index), marks))
    nodes.push(...emphasized(found[1]!, mark ? [...marks, mark] : marks))
    rest = rest.slice(found.index + found[0].length)
  }
  return [...nodes, ...plain(rest, marks)]
}

function firstSign(markdown: string) {
  let first: { found: RegExpExecArray; sign: Sign } | undefined
  for (const sign of signs) {
    const found = sign.pattern.exec(markdown)
    if (found && (!first || found.index < first.found.index)) first = { found, sign }
  }
  return first
}

function plain(markdown: string, marks: RichMark[]): RichNode[] {
  return markdown.split(/(?: {2,}|\\)\n/).flatMap((line, i): RichNode[] => {
    const text = line.replace(/\s*\n\s*/g, ' ').replace(/\\([\\`*_{}[\]()#+\-.!|~>$])/g, '$1')
    return [
      ...(i > 0 ? [{ type: 'hardBreak' }] : []),
      ...(text ? [{ type: 'text', text, ...(marks.length > 0 && { marks }) }] : []),
    ]
  })
}
