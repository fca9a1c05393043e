import type { RichNode } from './document.ts'

/** Why words can't be put in place of others, or the document with them. */
export type Replaced = { document: RichNode } | { problem: 'gone' | 'several' | 'field' | 'apart' }

/** A line of text with the block that holds it. */
interface Line {
  node: RichNode
  parent: RichNode
  index: number
  start: number
  text: string
}

const isLine = ({ type, content }: RichNode) =>
  type === 'paragraph' || type === 'heading' || (content?.some((n) => n.type === 'text') ?? false)

/**
 * Puts words in place of others that stand in a text once. Line breaks part its paragraphs, and wherever one has spaces
 * the other may have more. What stays the same keeps its look. `wordsOf` gives what an app's own node, such as a value
 * from elsewhere, shows in the text; words can't replace it.
 */
export function replaceWords(
  document: RichNode,
  before: string,
  after: string,
  wordsOf: (node: RichNode) => string | undefined = () => undefined,
): Replaced {
  const shown = (node: RichNode) =>
    node.type === 'text' ? (node.text ?? '') : (wordsOf(node) ?? '\uFFFC')
  const lines: Line[] = []
  let length = 0
  const visit = (parent: RichNode) => {
    for (const [index, node] of (parent.content ?? []).entries()) {
      if (isLine(node)) {
        const text = (node.content ?? []).map(shown).join('')
        lines.push({ node, parent, index, start: length, text })
        length += text.length + 1
      } else visit(node)
    }
  }
  visit(document)

  const words = before.trim().split(/\s+/).map(escaped)
  const all = lines.map(({ text }) => text).join('\n')
  const found = before.trim() ? [...all.matchAll(new RegExp(words.join('\\s+'), 'g'))] : []
  if (found.length !== 1) return { problem: found.length === 0 ? 'gone' : 'several' }

  // Only what differs is written anew.
  const [old] = found[0]!
  const next = after.trim()
  let same = 0
  while (same < Math.min(old.length, next.length) && old[same] === next[same]) same += 1
  let tail = 0
  while (
    tail < Math.min(old.length, next.length) - same &&
    old.at(-1 - tail) === next.at(-1 - tail)
  ) {
    tail += 1
  }
  const from = found[0]!.index + same
  const to = found[0]!.index + old.length - tail
  const fresh = next.slice(same, next.length - tail)

  const first = lines.findLast(({ start }) => start <= from)!
  const last = lines.findLast(({ start }) => start <= to)!
  if (first.parent !== last.parent) return { problem: 'apart' }

  /** The pieces of a line up to or from a place in the text; nothing where that lies inside an app's own node. */
  const cut = ({ node, start }: Line, at: number, side: 'before' | 'after') => {
    const pieces: RichNode[] = []
    let place = start
    for (const piece of node.content ?? []) {
      const text = shown(piece)
      const inside = Math.min(Math.max(at - place, 0), text.length)
      place += text.length
      const kept = side === 'before' ? text.slice(0, inside) : text.slice(inside)
      if (!kept) continue
      if (kept === text) pieces.push(piece)
      else if (piece.type === 'text') pieces.push({ ...piece, text: kept })
      else return undefined
    }
    return pieces
  }
  const head = cut(first, from, 'before')
  const rest = cut(last, to, 'after')
  const between = lines.slice(lines.indexOf(first), lines.indexOf(last) + 1)
  const isOwn = between.some(({ node, start }) => {
    let place = start
    return node.content?.some((piece) => {
      const begin = place
      place += shown(piece).length
      return piece.type !== 'text' && begin < to && place > from
    })
  })
  if (!head || !rest || isOwn) return { problem: 'field' }

  // In the look of what stood there, else of what stands before.
  const marks = (cut(first, from, 'after')?.[0] ?? head.at(-1))?.marks
  const parts = fresh
    .split('\n')
    .map((text): RichNode[] => (text ? [{ type: 'text', text, ...(marks && { marks }) }] : []))
  parts[0] = [...head, ...parts[0]!]
  parts[parts.length - 1] = [...parts.at(-1)!, ...rest]
  const blocks = parts.map((content): RichNode => {
    const { content: _, ...block } = first.node
    return content.length > 0 ? { ...block, content: joined(content) } : block
  })
  const put = (node: RichNode): RichNode => {
    if (node === first.parent) {
      const content = [...(node.content ?? [])]
      content.splice(first.index, last.index - first.index + 1, ...blocks)
      return { ...node, content }
    }
    return node.content ? { ...node, content: node.content.map(put) } : node
  }
  return { document: put(document) }
}

/** Pieces of the same look are one piece. */
function joined(pieces: readonly RichNode[]): RichNode[] {
  const all: RichNode[] = []
  for (const piece of pieces) {
    const last = all.at(-1)
    const isSame =
      last?.type === 'text' &&
      piece.type === 'text' &&
      JSON.stringify(last.marks) === JSON.stringify(piece.marks)
    if (isSame) all[all.length - 1] = { ...last, text: `${last.text}${piece.text}` }
    else all.push(piece)
  }
  return all
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
