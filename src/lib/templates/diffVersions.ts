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
  const isEqual = (i: number, j: number) =>
    left[i]!.type === right[j]!.type && left[i]!.text === right[j]!.text
  const width = right.length + 1
  /** The length of what the first blocks of both have in common. */
  const common = new Uint32Array((left.length + 1) * width)
  for (let i = 1; i <= left.length; i += 1) {
    for (let j = 1; j <= right.length; j += 1) {
      common[i * width + j] = isEqual(i - 1, j - 1)
        ? common[(i - 1) * width + j - 1]! + 1
        : Math.max(common[(i - 1) * width + j]!, common[i * width + j - 1]!)
    }
  }
  const sideOf = (blocks: readonly VersionDiffBlock[], index: number): Side => {
    const { label, text } = blocks[index]!
    return { text: label ? `${label} ${text}` : text, index }
  }
  const found: VersionDiffSegment[] = []
  let [i, j] = [left.length, right.length]
  while (i > 0 || j > 0) {
    if (i > 0 && j > 0 && isEqual(i - 1, j - 1)) {
      found.push({ kind: 'equal', left: sideOf(left, --i), right: sideOf(right, --j) })
    } else if (j === 0 || (i > 0 && common[(i - 1) * width + j]! > common[i * width + j - 1]!)) {
      found.push({ kind: 'removed', left: sideOf(left, --i) })
    } else found.push({ kind: 'added', right: sideOf(right, --j) })
  }
  found.reverse()
  const segments: VersionDiffSegment[] = []
  for (const segment of found) {
    const last = segments.at(-1)
    if (segment.kind === 'added' && last?.kind === 'removed') {
      segments[segments.length - 1] = { kind: 'changed', left: last.left, right: segment.right }
    } else segments.push(segment)
  }
  return segments
}
