/*
 * Compares two versions of a document block by block. Each version is flattened into a list of
 * blocks, every block becomes one key, and the line comparison runs on those keys. Its result is
 * walked once to build segments that hold the text and place of a block on either side.
 */
import { diffLines } from '#lib/compare/lines.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { headingLevel } from './html.ts'
import { isVariable } from './variable.ts'

interface VersionDiffBlock {
  type: string
  text: string
  /** What stands before it: "H2", "• ". */
  label: string
}

export type VersionDiffSegment =
  | { kind: 'equal' | 'changed'; left: Side; right: Side }
  | { kind: 'removed'; left: Side; right?: undefined }
  | { kind: 'added'; right: Side; left?: undefined }

interface Side {
  text: string
  /** Its place among the blocks of its version, counted from 0. */
  index: number
}

/**
 * Nodes of other types are replaced by their children, so a wrapper around blocks is no block
 * itself.
 */
const blockTypes = new Set([
  'heading',
  'paragraph',
  'listItem',
  'blockquote',
  'codeBlock',
  'horizontalRule',
])

const wordsIn = (node: RichNode): string => {
  if (isVariable(node)) return `{{${String(node.attrs?.key ?? '')}}}`
  if (node.type === 'hardBreak') return '\n'
  const inner = (node.content ?? []).map(wordsIn)
  // Blocks inside a block, such as two paragraphs in a list item, go on lines of their own; runs
  // of inline text are joined without a gap.
  return (
    (node.text ?? '') +
    inner.join(node.content?.some(({ type }) => blockTypes.has(type)) ? '\n' : '')
  )
}

const labelOf = (node: RichNode): string => {
  if (node.type === 'heading') return `H${headingLevel(node)}`
  return { listItem: '• ', blockquote: '› ' }[node.type] ?? ''
}

/** The blocks by which versions are compared. A list item is one, with everything in it. */
export const flattenDiffBlocks = (node: RichNode): VersionDiffBlock[] =>
  blockTypes.has(node.type)
    ? [{ type: node.type, text: wordsIn(node).trim(), label: labelOf(node) }]
    : (node.content ?? []).flatMap(flattenDiffBlocks)

/** What a version says differently from an earlier one, block by block. */
export function diffTemplateVersions(
  before: RichDocument,
  after: RichDocument,
): VersionDiffSegment[] {
  const [left, right] = [flattenDiffBlocks(before), flattenDiffBlocks(after)]
  // The type is part of the key, so a paragraph that becomes a heading with the same words is no
  // match.
  const keysOf = (blocks: readonly VersionDiffBlock[]) =>
    blocks.map(({ type, text }) => `${type} ${text}`)
  const sideOf = (blocks: readonly VersionDiffBlock[], index: number): Side => {
    const { label, text } = blocks[index]!
    return { text: label ? `${label} ${text}` : text, index }
  }
  const segments: VersionDiffSegment[] = []
  // These count the blocks used up on each side: an equal one moves both, a removed one only i, an
  // added one only j.
  let [i, j] = [0, 0]
  for (const { type } of diffLines(keysOf(left), keysOf(right))) {
    const last = segments.at(-1)
    if (type === 'same') {
      segments.push({ kind: 'equal', left: sideOf(left, i++), right: sideOf(right, j++) })
    } else if (type === 'removed') segments.push({ kind: 'removed', left: sideOf(left, i++) })
    else if (last?.kind === 'removed') {
      // An addition right behind a removal is merged with it into one change. Two removals
      // followed by two additions give removed, changed, added, since the last segment is then no
      // longer a removal.
      const changed = { kind: 'changed' as const, left: last.left, right: sideOf(right, j++) }
      segments[segments.length - 1] = changed
    } else segments.push({ kind: 'added', right: sideOf(right, j++) })
  }
  return segments
}
