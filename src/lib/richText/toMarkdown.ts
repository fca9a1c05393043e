import { readList } from '#lib/read.ts'
import { type RichDocument, type RichMark, type RichNode, textAttribute } from './document.ts'
import { emphasis } from './fromMarkdown.ts'

interface MarkdownWords {
  /** What an app's own node is in Markdown, such as a link to a page. */
  wordsOf?: (node: RichNode) => string | undefined
}

/** A rich text as Markdown, for other programs and to be read in again. */
export const toMarkdown = (document: RichDocument, words: MarkdownWords = {}): string =>
  `${blocksOf(document.content ?? [], words).join('\n\n')}\n`

const blocksOf = (nodes: readonly RichNode[], words: MarkdownWords): string[] =>
  nodes.map((node) => blockOf(node, words)).filter((text) => text !== '')

const everyLine = (text: string, sign: string) => text.replace(/^/gm, sign)

const everyEmphasis = emphasis.map(([, pattern]) => new RegExp(pattern, 'gu'))

/** Words whose signs are letters: "5*3*2" isn't read again as 532. */
const asWords = (text: string) =>
  everyEmphasis.reduce(
    (held, pattern) => held.replace(pattern, (part) => part.replace(/(?<!\\)[*_~]/g, '\\$&')),
    text
      .replace(/\\(?=[\\`*_~#>[\].!|+-])/g, '\\\\')
      // Other programs read it so even there.
      .replace(/(?<=\d)\*(?=\S)/g, '\\*'),
  )

/** Text that begins as a list or a heading would is still text: "1. The tenant". */
const asParagraph = (text: string) =>
  text
    .replace(/^(#{1,6}\s|>|[-+*]\s|`{3}|~{3}|([-*_])(?:\s*\2){2,}\s*$)/gm, '\\$1')
    .replace(/^(\d{1,9})(?=[.)]\s)/gm, '$1\\')

/** Longer than any fence in the code itself. */
const fenceAround = (code: string) =>
  '`'.repeat(Math.max(3, ...(code.match(/`+/g) ?? []).map(({ length }) => length + 1)))

function blockOf(node: RichNode, words: MarkdownWords): string {
  const own = words.wordsOf?.(node)
  if (own !== undefined) return own
  const { content = [], attrs = {} } = node
  const line = () => lineOf(content, words)
  switch (node.type) {
    case 'heading':
      return `${'#'.repeat(Math.min(6, Math.max(1, Number(attrs.level) || 1)))} ${line()}`
    case 'blockquote':
      return everyLine(blocksOf(content, words).join('\n'), '> ')
    case 'callout': {
      const value = (name: string) => String(attrs[name] ?? '').replace(/["\\]/g, '\\$&')
      const head = `[!callout icon="${value('icon')}" color="${value('color')}"]`
      return everyLine(`${head}\n${line()}`, '> ')
    }
    case 'codeBlock': {
      const language = textAttribute(node, 'language') ?? ''
      const code = content.map(({ text }) => text).join('')
      const fence = fenceAround(code)
      return `${fence}${language === 'plaintext' ? '' : language}\n${code}\n${fence}`
    }
    case 'paragraph':
      return asParagraph(line())
    case 'horizontalRule':
      return '---'
    case 'image':
      return `![${textAttribute(node, 'alt') ?? ''}](${textAttribute(node, 'src') ?? ''})`
    case 'video':
    case 'audio':
    case 'file':
    case 'bookmark': {
      const address = textAttribute(node, 'src') ?? textAttribute(node, 'url')
      const name = textAttribute(node, 'name') ?? textAttribute(node, 'title') ?? address
      return address ? `[${name}](${address})` : ''
    }
    case 'equation': {
      const latex = textAttribute(node, 'latex')
      return latex ? `$$\n${latex}\n$$` : ''
    }
    case 'diagram': {
      const source = textAttribute(node, 'source')
      return source ? `\`\`\`mermaid\n${source}\n\`\`\`` : ''
    }
    case 'columns':
      return readList(attrs.contents).map(String).filter(Boolean).join('\n\n')
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return content.map((item, at) => itemOf(node, item, at, words)).join('\n')
    case 'table':
      return tableOf(content, words)
    default:
      // A box around blocks, such as an app's own, gives what it holds.
      return content.some((child) => child.content && child.type !== 'text')
        ? blocksOf(content, words).join('\n\n')
        : line()
  }
}

function itemOf(list: RichNode, item: RichNode, at: number, words: MarkdownWords): string {
  const first = Number(list.attrs?.start) || 1
  const sign =
    list.type === 'orderedList'
      ? `${first + at}.`
      : list.type === 'taskList'
        ? `- [${item.attrs?.checked === true ? 'x' : ' '}]`
        : '-'
  const [head = '', ...below] = blocksOf(item.content ?? [], words)
  // What stands below a number begins where its words do, or other programs end the list there.
  const indent = ' '.repeat(list.type === 'orderedList' ? sign.length + 1 : 2)
  return [`${sign} ${head}`, ...below.map((text) => everyLine(text, indent))].join('\n')
}

function tableOf(rows: readonly RichNode[], words: MarkdownWords): string {
  /** How many more rows a merged cell takes of each column. */
  const taken: number[] = []
  const lines = rows.map(({ content = [] }) => {
    const line: string[] = []
    const skipTaken = () => {
      while ((taken[line.length] ?? 0) > 0) {
        taken[line.length]!--
        line.push('')
      }
    }
    for (const { content: held = [], attrs } of content) {
      skipTaken()
      const text = blocksOf(held, words)
        .join(' ')
        .replace(/\s*\n\s*/g, ' ')
        .replaceAll('|', '\\|')
      for (let column = 0; column < (Number(attrs?.colspan) || 1); column++) {
        taken[line.length] = (Number(attrs?.rowspan) || 1) - 1
        line.push(column === 0 ? text : '')
      }
    }
    skipTaken()
    return line
  })
  const width = Math.max(...lines.map((line) => line.length))
  const written = (cells: readonly string[]) =>
    `| ${Array.from({ length: width }, (_, column) => cells[column] ?? '').join(' | ')} |`
  const [head = [], ...others] = lines
  return [written(head), written(Array(width).fill('---')), ...others.map(written)].join('\n')
}

const signs: [mark: string, sign: string][] = [
  ['strike', '~~'],
  ['italic', '*'],
  ['bold', '**'],
]

/** A line's words, those that look alike in one piece: a sign in the middle of a word isn't read again. */
function lineOf(nodes: readonly RichNode[], words: MarkdownWords): string {
  const runs: { text: string; marks: readonly RichMark[] }[] = []
  for (const node of nodes) {
    const marks = node.marks ?? []
    const isCode = marks.some(({ type }) => type === 'code')
    const own = isCode ? node.text : asWords(node.text ?? '')
    const text = words.wordsOf?.(node) ?? (node.type === 'hardBreak' ? '\n' : (own ?? ''))
    const last = runs.at(-1)
    if (last && JSON.stringify(last.marks) === JSON.stringify(marks)) last.text += text
    else runs.push({ text, marks })
  }
  return runs.map(({ text, marks }) => marked(text, marks)).join('')
}

function marked(text: string, marks: readonly RichMark[]): string {
  // Signs stand right beside the words, and blanks outside.
  const [, before = '', inner = '', after = ''] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text) ?? []
  if (!inner) return text
  const has = (name: string) => marks.find(({ type }) => type === name)
  const plain = has('code') ? `\`${inner}\`` : inner
  const styled = signs.reduce(
    (held, [name, sign]) => (has(name) ? `${sign}${held}${sign}` : held),
    plain,
  )
  const link = has('link')
  const address = link && textAttribute(link, 'href')
  return `${before}${address ? `[${styled}](${address})` : styled}${after}`
}
