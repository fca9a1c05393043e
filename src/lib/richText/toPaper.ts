import type { Align, Block, CellLook, Column, List, Paper, Run, Table } from '#lib/papers/paper.ts'
import { readList } from '#lib/read.ts'
import { type RichDocument, type RichNode, textAttribute } from './document.ts'
import { fieldRun } from './fieldRun.ts'
import { safeLink } from './safeLink.ts'

interface PaperWords {
  /** What an app's own node says within a line, such as the value of a field. */
  wordsOf?: (node: RichNode) => string | undefined
  /** What becomes of an app's own block, or of a standard one that means something else to it. */
  blocksOf?: (node: RichNode) => Block[] | undefined
  /** A picture's PNG or JPEG, for those that the text only has an address of. */
  pictureOf?: (node: RichNode) => Uint8Array | string | undefined
  /** Where a text begins in its document, to find out on which page a passage stands. */
  placeOf?: (node: RichNode) => number | undefined
}

/** A rich text as a paper, to print, to send or to file. */
export const toPaper = (
  document: RichDocument,
  { wordsOf, blocksOf, pictureOf, placeOf, ...paper }: Omit<Paper, 'blocks'> & PaperWords,
): Paper => ({
  ...paper,
  blocks: toBlocks(document, { wordsOf, blocksOf, pictureOf, placeOf }),
})

/** The blocks of a rich text, for papers in which more stands than the text. */
export const toBlocks = (document: RichDocument, words: PaperWords = {}): Block[] =>
  (document.content ?? []).flatMap((node) => blocksIn(node, words))

function blocksIn(node: RichNode, words: PaperWords): Block[] {
  const own = words.blocksOf?.(node)
  if (own) return own
  const { content = [], attrs = {} } = node
  const inner = () => content.flatMap((child) => blocksIn(child, words))
  switch (node.type) {
    case 'heading': {
      const text = runsOf(node, words)
      const level = Math.min(3, Math.max(1, Number(attrs.level) || 2)) as 1 | 2 | 3
      return isBlank(text)
        ? []
        : [{ kind: 'heading', level, text, ...alignOf(node), ...indentOf(node) }]
    }
    case 'blockquote':
      return inner().map((block) =>
        block.kind === 'paragraph' ? { kind: 'quote', text: block.text } : block,
      )
    case 'bulletList':
      return [listOf(node, 'bullets', words)]
    case 'orderedList':
      return [listOf(node, /^a$/i.test(String(attrs.type)) ? 'letters' : 'numbers', words)]
    case 'taskList':
      return [listOf(node, 'bullets', words)]
    case 'table':
      return tableOf(node, words)
    case 'image':
      return pictureOf(node, words)
    case 'horizontalRule':
      return [{ kind: 'rule' }]
    case 'pageBreak':
      return [{ kind: 'pageBreak' }]
    case 'codeBlock': {
      const text = runsOf(node, words)
      return isBlank(text) ? [] : [{ kind: 'paragraph', text, small: true }]
    }
    case 'toggle':
    case 'toggleSummary':
    case 'toggleContent':
      return inner()
    case 'columns': {
      const texts = readList(attrs.contents).map(String)
      return texts.some(Boolean)
        ? [{ kind: 'table', columns: texts.map(() => ({})), rows: [texts] }]
        : []
    }
    case 'video':
    case 'audio':
    case 'file':
    case 'bookmark': {
      const link = safeLink(textAttribute(node, 'url') ?? textAttribute(node, 'src'))
      const name = textAttribute(node, 'name') ?? textAttribute(node, 'title') ?? link
      return name ? [{ kind: 'paragraph', text: [{ text: name, ...(link && { link }) }] }] : []
    }
    case 'equation':
    case 'diagram': {
      const source = textAttribute(node, 'latex') ?? textAttribute(node, 'source')
      return source ? [{ kind: 'paragraph', text: source, align: 'center' }] : []
    }
    case 'emoji':
    case 'button': {
      const text = textAttribute(node, 'emoji') ?? textAttribute(node, 'label')
      return text ? [{ kind: 'paragraph', text }] : []
    }
    default: {
      // A box around blocks, such as an app's own, gives what it holds.
      if (content.some((child) => child.type !== 'text' && isBlock(child))) return inner()
      const text = runsOf(node, words)
      return isBlank(text) ? [] : [{ kind: 'paragraph', text, ...alignOf(node), ...indentOf(node) }]
    }
  }
}

const isBlock = ({ type }: RichNode) =>
  /^(paragraph|heading|blockquote|codeBlock|table|image|.*List)$/.test(type)

const isBlank = (text: Run[]) => !text.some((run) => run.text.trim())

function alignOf(node: RichNode): { align?: Align } {
  const aligns: Record<string, Align> = { center: 'center', right: 'end', justify: 'justify' }
  const align = aligns[textAttribute(node, 'textAlign') ?? '']
  return align ? { align } : {}
}

/** How many steps somebody moved a block in. */
function indentOf(node: RichNode): { indent?: number } {
  const indent = Math.min(20, Math.max(0, Math.trunc(Number(node.attrs?.indent) || 0)))
  return indent > 0 ? { indent } : {}
}

function listOf(node: RichNode, marks: List['marks'], words: PaperWords): List {
  const items = (node.content ?? []).map((item): Block[] => {
    const blocks = (item.content ?? []).flatMap((child) => blocksIn(child, words))
    // An empty item keeps its box.
    return item.type === 'taskItem' && blocks[0]?.kind !== 'paragraph'
      ? [{ kind: 'paragraph', text: '' }, ...blocks]
      : blocks
  })
  const start = Number(node.attrs?.start) || 1
  return {
    kind: 'list',
    marks,
    ...(start > 1 && { start }),
    ...(node.type === 'taskList' && {
      checked: (node.content ?? []).map(({ attrs }) => attrs?.checked === true),
    }),
    items: items.map((item) =>
      item.length === 1 && item[0]?.kind === 'paragraph' ? item[0].text : item,
    ),
  }
}

function tableOf(node: RichNode, words: PaperWords): Block[] {
  const rows = (node.content ?? []).map((row) => row.content ?? [])
  /** The cells of each row by column; one that spans several stands in its first. */
  const cells = rows.map((): (RichNode | undefined)[] => [])
  const taken = new Set<string>()
  rows.forEach((row, y) => {
    let x = 0
    for (const cell of row) {
      while (taken.has(`${x},${y}`)) x += 1
      cells[y]![x] = cell
      for (let dy = 0; dy < spanOf(cell, 'rowspan'); dy += 1) {
        for (let dx = 0; dx < spanOf(cell, 'colspan'); dx += 1) taken.add(`${x + dx},${y + dy}`)
      }
      x += spanOf(cell, 'colspan')
    }
  })
  const width = Math.max(0, ...[...taken].map((place) => Number(place.split(',')[0]) + 1))
  if (width === 0) return []
  const textAt = (x: number, y: number): Run[] => {
    const lines = (cells[y]?.[x]?.content ?? []).flatMap((block) => linesIn(block, words))
    return lines.flatMap((line, i) => (i > 0 ? [{ text: '\n' }, ...line] : line))
  }
  const hasHead = rows[0]!.length > 0 && rows[0]!.every(({ type }) => type === 'tableHeader')
  const columns = Array.from({ length: width }, (_, x): Column => {
    const sample = cells[hasHead ? 1 : 0]?.[x]?.content?.[0]
    const { align } = sample ? alignOf(sample) : {}
    return {
      ...(hasHead && { title: textAt(x, 0) }),
      ...(hasHead &&
        spanOf(cells[0]?.[x], 'colspan') > 1 && { span: spanOf(cells[0]?.[x], 'colspan') }),
      ...((align === 'end' || align === 'center') && { align }),
    }
  })
  const body = rows.map((_, y) => columns.map((_column, x) => textAt(x, y)))
  const looks = cells.map((row, y) =>
    columns.map(({ align: usual }, x): CellLook | undefined => {
      const span = spanOf(row[x], 'colspan')
      const down = Math.min(spanOf(row[x], 'rowspan'), rows.length - y)
      const { align = 'start' } = row[x]?.content?.[0] ? alignOf(row[x].content[0]) : {}
      const isOther = align !== (usual ?? 'start') && align !== 'justify'
      return span > 1 || down > 1 || isOther
        ? { span, ...(down > 1 && { rows: down }), ...(isOther && { align }) }
        : undefined
    }),
  )
  const table: Table = { kind: 'table', columns, rows: body.slice(hasHead ? 1 : 0) }
  const own = looks.slice(hasHead ? 1 : 0)
  return [own.flat().some(Boolean) ? { ...table, cells: own } : table]
}

const spanOf = (cell: RichNode | undefined, name: 'colspan' | 'rowspan') =>
  Math.max(1, Number(cell?.attrs?.[name]) || 1)

/** A cell holds text alone, so each item of a list is a line of its own there. */
function linesIn(node: RichNode, words: PaperWords, mark = ''): Run[][] {
  const { type, content = [] } = node
  if (/List$/.test(type)) {
    const first = Number(node.attrs?.start) || 1
    return content.flatMap((item, i) =>
      linesIn(item, words, type === 'orderedList' ? `${first + i}. ` : '• '),
    )
  }
  if (!content.some(isBlock)) return [[...(mark ? [{ text: mark }] : []), ...runsOf(node, words)]]
  return content.flatMap((child, i) => linesIn(child, words, i === 0 ? mark : ''))
}

function pictureOf(node: RichNode, words: PaperWords): Block[] {
  const description = textAttribute(node, 'alt') ?? textAttribute(node, 'title') ?? ''
  const stored = textAttribute(node, 'src') ?? ''
  const source =
    words.pictureOf?.(node) ?? (/^data:image\/(png|jpe?g)/i.test(stored) ? stored : undefined)
  const caption = textAttribute(node, 'caption')
  const align = { center: 'center', right: 'end' }[String(node.attrs?.align)] as Align | undefined
  // As wide as on screen, at 96 pixels to the inch.
  const width = (Number.parseFloat(String(node.attrs?.width)) / 96) * 25.4
  if (source) {
    const look = { ...(width > 0 && { width }), ...(align && align !== 'justify' && { align }) }
    return [
      { kind: 'picture', source, description, ...look },
      ...(caption ? [{ kind: 'paragraph', text: caption, small: true, align } as const] : []),
    ]
  }
  return description ? [{ kind: 'paragraph', text: `[${description}]`, align: 'center' }] : []
}

function sizeInPoints(size: unknown): number | undefined {
  const [, number, unit] = /^([\d.]+)(pt|px)$/.exec(String(size)) ?? []
  const points = Number(number) * (unit === 'px' ? 0.75 : 1)
  return points >= 4 && points <= 96 ? points : undefined
}

const looks: Record<string, Partial<Run>> = {
  highlight: { highlight: true },
  bold: { bold: true },
  strong: { bold: true },
  italic: { italic: true },
  em: { italic: true },
  underline: { underline: true },
  strike: { strike: true },
}

/** Everything said within a node, in one line of text. */
function runsOf(node: RichNode, words: PaperWords): Run[] {
  return (node.content ?? []).flatMap((child): Run[] => {
    if (child.type === 'hardBreak') return [{ text: '\n' }]
    if (child.type === 'formField' && !words.wordsOf?.(child)) return [fieldRun(child)]
    const text = child.type === 'text' ? child.text : words.wordsOf?.(child)
    if (text === undefined) return runsOf(child, words)
    const run: Run = { text }
    for (const mark of child.marks ?? []) {
      Object.assign(run, looks[mark.type])
      const link = mark.type === 'link' && safeLink(mark.attrs?.href)
      if (link) run.link = link
      const size = mark.type === 'textStyle' && sizeInPoints(mark.attrs?.fontSize)
      if (size) run.size = size
    }
    const start = words.placeOf?.(child)
    if (start === undefined) return [run]
    // Word by word, since a page may begin at any of them.
    return Array.from(text.matchAll(/\s*\S+\s*|\s+/g), ({ 0: word, index }) => ({
      ...run,
      text: word,
      at: start + index,
    }))
  })
}
