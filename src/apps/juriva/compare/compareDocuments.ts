import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { diffLegalLines, type LegalCompareRow, type LegalWordDiff } from './diffLegalLines.ts'

/** A block that holds text, with the way to it from the root. */
interface Line {
  path: number[]
  node: RichNode
  text: string
}

const isInline = ({ type }: RichNode) =>
  ['text', 'hardBreak', 'variable', 'formField', 'mention', 'emoji'].includes(type)

/** What a part of a line says, in one line; a field to sign or fill in says nothing. */
const wordsOf = (node: RichNode): string => {
  if (node.type === 'text') return (node.text ?? '').replaceAll('\n', ' ')
  if (node.type === 'hardBreak') return ' '
  if (node.type === 'variable') return `{{${String(node.attrs?.variableName ?? '')}}}`
  return ''
}

function linesOf(document: RichDocument): Line[] {
  const lines: Line[] = []
  const enter = (node: RichNode, path: number[]) => {
    node.content?.forEach((child, i) => {
      const way = [...path, i]
      if (!child.content) return
      if (child.content.every(isInline)) {
        lines.push({ path: way, node: child, text: child.content.map(wordsOf).join('') })
      } else enter(child, way)
    })
  }
  enter(document, [])
  return lines
}

/** A row of the comparison that knows its blocks, so that an accepted change keeps their looks. */
export interface DocumentRow extends LegalCompareRow {
  left?: Line
  right?: Line
}

export function compareDocuments(left: RichDocument, right: RichDocument): DocumentRow[] {
  const [before, after] = [linesOf(left), linesOf(right)]
  const textOf = (lines: Line[]) => lines.map(({ text }) => text).join('\n')
  return diffLegalLines(textOf(before), textOf(after)).map((row) => ({
    ...row,
    left: row.leftNum === undefined ? undefined : before[row.leftNum - 1],
    right: row.rightNum === undefined ? undefined : after[row.rightNum - 1],
  }))
}

/** Hands out the parts of a line bit by bit, each as long as is asked for. */
function reader({ content = [] }: RichNode) {
  const rest = [...content]
  const take = (length: number, isKept: boolean): RichNode[] => {
    const taken: RichNode[] = []
    let left = length
    while (rest.length > 0) {
      const [first] = rest as [RichNode]
      const words = wordsOf(first)
      // A field to sign stays where it is, whatever becomes of the words around it.
      if (words.length === 0) taken.push(rest.shift()!)
      else if (left <= 0) break
      else if (first.type !== 'text' || words.length <= left) {
        rest.shift()
        left -= words.length
        if (isKept) taken.push(first)
      } else {
        if (isKept) taken.push({ ...first, text: first.text!.slice(0, left) })
        rest[0] = { ...first, text: first.text!.slice(left) }
        left = 0
      }
    }
    return taken
  }
  return take
}

/** The words of a changed line in the looks of both: what stayed as it was on the left, what came as on the right. */
function mergeLine(left: RichNode, right: RichNode, tokens: LegalWordDiff): RichNode {
  const [fromLeft, fromRight] = [reader(left), reader(right)]
  const content: RichNode[] = []
  let j = 0
  const insertNew = () => {
    for (; tokens.right[j]?.op === 'insert'; j += 1) {
      const added = fromRight(tokens.right[j]!.text.length, true)
      // The other side's fields are not ours.
      content.push(...added.filter((node) => wordsOf(node) !== ''))
    }
  }
  for (const { op, text } of tokens.left) {
    if (op === 'equal') {
      insertNew()
      fromRight(tokens.right[j]?.text.length ?? 0, false)
      j += 1
    }
    content.push(...fromLeft(text.length, op === 'equal'))
  }
  insertNew()
  content.push(...fromLeft(Number.POSITIVE_INFINITY, false))
  return { ...left, content: joined(content) }
}

/** Texts of the same look in one piece, as an editor has them. */
function joined(nodes: readonly RichNode[]): RichNode[] {
  const all: RichNode[] = []
  for (const node of nodes) {
    const last = all.at(-1)
    const isSame =
      node.type === 'text' &&
      last?.type === 'text' &&
      JSON.stringify(last.marks ?? []) === JSON.stringify(node.marks ?? [])
    if (isSame) all[all.length - 1] = { ...last, text: `${last.text}${node.text}` }
    else all.push(node)
  }
  return all
}

const keyOf = (path: readonly number[]) => path.join()

/**
 * The left text with the accepted changes in it. What nobody decided stays as it was. A new line comes after the one
 * before it, as an item of the same list where both are items.
 */
export function acceptChanges(left: RichDocument, rows: readonly DocumentRow[]): RichDocument {
  const changed = new Map<string, RichNode | null>()
  const added = new Map<string, RichNode[]>()
  let last: number[] = []
  for (const row of rows) {
    if (row.accepted && row.type === 'modified') {
      const merged = mergeLine(row.left!.node, row.right!.node, row.tokens!)
      changed.set(keyOf(row.left!.path), merged)
    } else if (row.accepted && row.type === 'removed') changed.set(keyOf(row.left!.path), null)
    else if (row.accepted && row.type === 'added') {
      const node = row.right!.node
      const isItem = /Item$/.test(nodeAt(left, last.slice(0, -1))?.type ?? '')
      const place = isItem && row.right!.path.length > 2 ? last.slice(0, -1) : last.slice(0, 1)
      const item = nodeAt(left, place)
      const block = place.length > 1 ? { ...item!, content: [node] } : node
      added.set(keyOf(place), [...(added.get(keyOf(place)) ?? []), block])
    }
    if (row.left) last = row.left.path
  }
  const write = (node: RichNode, path: number[]): RichNode[] => {
    const key = keyOf(path)
    const news = path.length > 0 ? (added.get(key) ?? []) : []
    if (changed.has(key)) return [changed.get(key), ...news].flatMap((each) => each ?? [])
    if (!node.content) return [node, ...news]
    const content = node.content.flatMap((child, i) => write(child, [...path, i]))
    // A list, quote or table that lost all it held goes as well.
    const isEmptied = content.length === 0 && node.content.length > 0 && path.length > 0
    if (isEmptied && /^table(Cell|Header)$/.test(node.type)) {
      return [{ ...node, content: [{ type: 'paragraph' }] }, ...news]
    }
    return isEmptied ? news : [{ ...node, content }, ...news]
  }
  const first = added.get('') ?? []
  const [document] = write(left, [])
  const content = [...first, ...(document?.content ?? [])]
  return { ...left, content: content.length > 0 ? content : [{ type: 'paragraph' }] }
}

const nodeAt = (root: RichNode, path: readonly number[]): RichNode | undefined =>
  path.reduce<RichNode | undefined>((node, i) => node?.content?.[i], root)
