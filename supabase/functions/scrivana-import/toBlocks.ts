import type { RichMark, RichNode } from '#lib/richText/document.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { type Clause, takeClause } from './numberClauses.ts'

/** The style by which an empty paragraph with a line below it is known. */
export const ruleStyle = 'Rule'

/** What the reader makes of a Word file, as far as it is used here. */
export interface WordNode {
  type: string
  children?: WordNode[]
  value?: string
  styleId?: string | null
  styleName?: string | null
  numbering?: { isOrdered: boolean; level: string | number } | null
  alignment?: string | null
  isBold?: boolean
  isItalic?: boolean
  isUnderline?: boolean
  isStrikethrough?: boolean
  isAllCaps?: boolean
  verticalAlignment?: string
  fontSize?: number | null
  highlight?: string | null
  href?: string
  checked?: boolean
  breakType?: string
  colSpan?: number
  rowSpan?: number
  isHeader?: boolean
  altText?: string
  contentType?: string
  readAsBase64String?: () => Promise<string>
  body?: WordNode[]
}

export interface WordDocument extends WordNode {
  notes: { resolve: (reference: WordNode) => WordNode | null }
}

/** A paragraph that belongs to a list, until the list is put together. */
interface Item {
  list: {
    type: 'bulletList' | 'orderedList' | 'taskList'
    level: number
    checked?: boolean
    clause?: Clause
  }
  node: RichNode
}
type Piece = RichNode | Item
const isItem = (piece: Piece): piece is Item => 'list' in piece

const alignments: Record<string, string> = {
  center: 'center',
  right: 'right',
  end: 'right',
  both: 'justify',
  justify: 'justify',
  distribute: 'justify',
}
const smallDigits = { superscript: '⁰¹²³⁴⁵⁶⁷⁸⁹', subscript: '₀₁₂₃₄₅₆₇₈₉' }

/** What the pictures may come to in all: a file can show a single one a thousand times. */
const mostPictures = 40 * 1024 * 1024

export async function toBlocks(document: WordDocument, pictureWidths: readonly number[]) {
  const lost = new Set<string>()
  const notes: RichNode[] = []
  const usualSize = usualSizeIn(document)
  let pictures = 0
  let shown = 0

  const marksOf = (run: WordNode, isHeading: boolean): RichMark[] => [
    ...(run.isBold && !isHeading ? [{ type: 'bold' }] : []),
    ...(run.isItalic ? [{ type: 'italic' }] : []),
    ...(run.isUnderline ? [{ type: 'underline' }] : []),
    ...(run.isStrikethrough ? [{ type: 'strike' }] : []),
    ...(run.highlight ? [{ type: 'highlight' }] : []),
    ...(run.fontSize && run.fontSize !== usualSize && !isHeading
      ? [{ type: 'textStyle', attrs: { fontSize: `${run.fontSize}pt` } }]
      : []),
  ]

  const pictureOf = async (image: WordNode): Promise<RichNode | undefined> => {
    const width = pictureWidths[pictures++]
    if (!/^image\/(png|jpe?g|gif|webp)$/.test(image.contentType ?? '')) {
      lost.add('Pictures in formats that only Word shows are left out.')
      return undefined
    }
    if (shown > mostPictures) {
      lost.add('There are too many pictures: the last ones are left out.')
      return undefined
    }
    // A file may only name a picture that lies elsewhere, and nothing is fetched for it.
    const data = await image.readAsBase64String?.().catch(() => undefined)
    if (!data) {
      lost.add('Pictures that the file only links to are left out.')
      return undefined
    }
    const src = `data:${image.contentType};base64,${data}`
    shown += src.length
    return { type: 'image', attrs: { src, alt: image.altText || null, ...(width && { width }) } }
  }

  const writtenAs = (text: string, { isAllCaps, verticalAlignment }: WordNode): string => {
    const small = smallDigits[verticalAlignment as keyof typeof smallDigits]
    if (small && !/^\d+$/.test(text.trim())) lost.add('Raised and lowered letters became plain.')
    else if (small) return text.replace(/\d/g, (digit) => small[Number(digit)]!)
    return isAllCaps ? text.toUpperCase() : text
  }

  /** The line of a paragraph; pictures and page breaks stand between its parts. */
  async function inlineOf(
    nodes: readonly WordNode[],
    isHeading: boolean,
    run: WordNode = { type: 'run' },
    link?: RichMark,
  ): Promise<RichNode[]> {
    const found: RichNode[] = []
    const say = (text: string) => {
      const marks = [...marksOf(run, isHeading), ...(link ? [link] : [])]
      if (text) found.push({ type: 'text', text, ...(marks.length > 0 && { marks }) })
    }
    for (const node of nodes) {
      const { children = [] } = node
      if (node.type === 'run') found.push(...(await inlineOf(children, isHeading, node, link)))
      else if (node.type === 'text') say(writtenAs(node.value ?? '', run))
      else if (node.type === 'tab') say('\t')
      else if (node.type === 'checkbox') say(node.checked ? '☒' : '☐')
      else if (node.type === 'break') {
        found.push({ type: node.breakType === 'line' ? 'hardBreak' : 'pageBreak' })
      } else if (node.type === 'hyperlink') {
        const href = safeLink(node.href)
        const mark = href ? { type: 'link', attrs: { href } } : undefined
        found.push(...(await inlineOf(children, isHeading, run, mark)))
      } else if (node.type === 'image') {
        const picture = await pictureOf(node)
        if (picture) found.push(picture)
      } else if (node.type === 'noteReference') {
        const note = document.notes.resolve(node)
        const content = note
          ? (await blocksOf(note.body ?? [])).filter(({ content }) => content)
          : []
        notes.push({
          type: 'listItem',
          content: content.length > 0 ? content : [{ type: 'paragraph' }],
        })
        say(`[${notes.length}]`)
      } else if (children.length > 0) {
        found.push(...(await inlineOf(children, isHeading, run, link)))
      }
    }
    return found
  }

  async function paragraphOf(node: WordNode, isHead: boolean): Promise<Piece[]> {
    if (node.styleId === ruleStyle) return [{ type: 'horizontalRule' }]
    const style = node.styleName ?? ''
    const level = /^title$/i.test(style) ? 1 : Number(/^heading (\d)/i.exec(style)?.[1] ?? 0)
    const textAlign = alignments[node.alignment ?? '']
    const { clause, children } = takeClause(node.children ?? [])
    const line = await inlineOf(children, level > 0 || isHead)
    if (/^horizontal line$/i.test(style) && line.every(({ type }) => type === 'pageBreak')) {
      return [{ type: 'horizontalRule' }, ...line]
    }
    const isWritten = clause?.label && (clause.marks === 'text' || level > 0)
    if (isWritten && line.length > 0) line.unshift({ type: 'text', text: `${clause.label} ` })
    const attrs = {
      ...(level > 0 && { level: Math.min(level, 6) }),
      ...(textAlign && { textAlign }),
    }
    const blockOf = (content: RichNode[]): RichNode => ({
      type: level > 0 ? 'heading' : 'paragraph',
      ...(Object.keys(attrs).length > 0 && { attrs }),
      ...(content.length > 0 && { content }),
    })

    const [first] = line
    const box = first?.type === 'text' ? /^([☐☒☑])\s*/.exec(first.text ?? '') : null
    if (first && box) {
      const rest = first.text!.slice(box[0].length)
      const content = [
        ...(rest ? [{ ...first, text: rest }] : []),
        ...trimStart(line.slice(1), !rest),
      ]
      const list = { type: 'taskList', level: levelOf(node), checked: box[1] !== '☐' } as const
      return [{ list, node: blockOf(content) }]
    }

    const blocks: RichNode[] = []
    let text: RichNode[] = []
    const end = () => {
      if (text.length > 0) blocks.push(blockOf(text))
      text = []
    }
    for (const part of line) {
      if (part.type === 'image' || part.type === 'pageBreak') {
        end()
        const isMoved = part.type === 'image' && /^(center|right)$/.test(textAlign ?? '')
        blocks.push(isMoved ? { ...part, attrs: { ...part.attrs, align: textAlign } } : part)
      } else text.push(part)
    }
    end()
    if (blocks.length === 0) blocks.push(blockOf([]))
    if (/quot(e|ation)/i.test(style)) return [{ type: 'blockquote', content: blocks }]
    if (!node.numbering || level > 0 || isWritten) return blocks
    const type = node.numbering.isOrdered ? 'orderedList' : 'bulletList'
    return blocks.map((block, i) => ({
      list: { type, level: levelOf(node), ...(i === 0 && { clause }) },
      node: block,
    }))
  }

  async function tableOf({ children = [] }: WordNode): Promise<RichNode> {
    const rows: RichNode[] = []
    for (const row of children) {
      const cells: RichNode[] = []
      for (const { children: held = [], colSpan = 1, rowSpan = 1 } of row.children ?? []) {
        const content = await blocksOf(held, row.isHeader)
        cells.push({
          type: row.isHeader ? 'tableHeader' : 'tableCell',
          attrs: { colspan: colSpan, rowspan: rowSpan },
          content: content.length > 0 ? content : [{ type: 'paragraph' }],
        })
      }
      // A row that only goes on with the cells above has none of its own.
      if (cells.length > 0) rows.push({ type: 'tableRow', content: cells })
    }
    return { type: 'table', content: rows }
  }

  async function blocksOf(nodes: readonly WordNode[], isHead = false): Promise<RichNode[]> {
    const pieces: Piece[] = []
    for (const [i, node] of nodes.entries()) {
      // Word needs a paragraph after each table, which says nothing.
      if (node.type === 'paragraph' && nodes[i - 1]?.type === 'table' && isEmpty(node)) continue
      if (node.type === 'paragraph') pieces.push(...(await paragraphOf(node, isHead)))
      else if (node.type === 'table' && node.children?.length) pieces.push(await tableOf(node))
      else if (node.children) pieces.push(...(await blocksOf(node.children)))
    }
    return joinLists(pieces)
  }

  const blocks = await blocksOf(document.children ?? [])
  if (notes.length > 0) {
    blocks.push({ type: 'horizontalRule' }, { type: 'orderedList', content: notes })
    lost.add('Footnotes stand at the end of the text.')
  }
  return { blocks, lost: [...lost] }
}

const isEmpty = ({ type, children = [] }: WordNode): boolean =>
  (type === 'paragraph' || type === 'run') && children.every(isEmpty)

const levelOf = ({ numbering }: WordNode) => Number(numbering?.level ?? 0)

const trimStart = ([first, ...rest]: RichNode[], isWanted: boolean): RichNode[] => {
  if (!first || !isWanted || first.type !== 'text') return first ? [first, ...rest] : rest
  const text = first.text!.trimStart()
  return text ? [{ ...first, text }, ...rest] : rest
}

/** Puts items that follow each other into lists, the deeper ones into the item before them. */
function joinLists(pieces: readonly Piece[]): RichNode[] {
  const blocks: RichNode[] = []
  /** The open lists, from the outermost. */
  let open: { level: number; list: RichNode; next: number }[] = []
  for (const piece of pieces) {
    if (!isItem(piece)) {
      open = []
      blocks.push(piece)
      continue
    }
    const { type, level, checked, clause } = piece.list
    while (open.length > 0 && open.at(-1)!.level > level) open.pop()
    const last = open.at(-1)
    const goesOn = !clause || clause.count === last?.next
    if (last?.level === level && (last.list.type !== type || !goesOn)) open.pop()
    if (open.at(-1)?.level !== level) {
      const attrs = {
        ...(clause && clause.count !== 1 && { start: clause.count }),
        ...(clause?.marks === 'letters' && { type: 'a' }),
      }
      const list: RichNode = {
        type,
        ...(Object.keys(attrs).length > 0 && { attrs }),
        content: [],
      }
      const above = open.at(-1)?.list.content?.at(-1)
      if (above) above.content!.push(list)
      else blocks.push(list)
      open.push({ level, list, next: 1 })
    }
    if (clause) open.at(-1)!.next = clause.count + 1
    const item: RichNode = {
      type: type === 'taskList' ? 'taskItem' : 'listItem',
      ...(type === 'taskList' && { attrs: { checked } }),
      // An item begins with a line of text.
      content: piece.node.type === 'paragraph' ? [piece.node] : [{ type: 'paragraph' }, piece.node],
    }
    open.at(-1)!.list.content!.push(item)
  }
  return blocks
}

/** The size of most letters, which the page's own size stands for. */
function usualSizeIn(document: WordNode): number | undefined {
  const letters = new Map<number, number>()
  const count = (node: WordNode, size?: number | null) => {
    const own = node.type === 'run' ? node.fontSize : size
    if (node.type === 'text' && own) {
      letters.set(own, (letters.get(own) ?? 0) + (node.value?.length ?? 0))
    }
    for (const child of node.children ?? []) count(child, own)
  }
  count(document)
  return [...letters].sort(([, a], [, b]) => b - a)[0]?.[0]
}
