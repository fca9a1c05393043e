import type { RichNode } from '#lib/richText/document.ts'

export interface DifferenceEntry {
  type: 'same' | 'added' | 'removed'
  text: string
}

export function nodePlainText(node: RichNode | string | null | undefined): string {
  if (typeof node === 'string') return node
  return node?.text ?? node?.content?.map(nodePlainText).join('') ?? ''
}

/** One line for each paragraph and heading, headings with their signs; other blocks give what they hold. */
export function docToLines(node: RichNode | null | undefined): string[] {
  if (!node) return []
  if (node.type === 'paragraph') return [nodePlainText(node)]
  if (node.type === 'heading') {
    return [`${'#'.repeat(Number(node.attrs?.level) || 1)} ${nodePlainText(node)}`]
  }
  return node.content?.flatMap(docToLines) ?? []
}

/** One step from a list to another: what stays on both sides, goes from the first, or comes in the second. */
export type EditStep<Item> =
  | { type: 'same'; before: Item; after: Item }
  | { type: 'removed'; before: Item }
  | { type: 'added'; after: Item }

const areEqual = (a: unknown, b: unknown) => a === b

/**
 * The shortest way from one list to another, by the table of their longest common parts. Of a changed stretch first what
 * went, then what came. `isSame` says what counts as equal, where that isn't the very same.
 */
export function editScript<Item>(
  before: readonly Item[],
  after: readonly Item[],
  isSame: (a: Item, b: Item) => boolean = areEqual,
): EditStep<Item>[] {
  // Long texts differ in a few places, and what follows the last of them needs no table.
  let tail = 0
  const shorter = Math.min(before.length, after.length)
  while (tail < shorter && isSame(before.at(-1 - tail)!, after.at(-1 - tail)!)) tail++
  const [n, m] = [before.length - tail, after.length - tail]

  const width = m + 1
  const common = new Uint32Array((n + 1) * width)
  for (let i = 1; i <= n; i++) {
    for (let j = 1; j <= m; j++) {
      common[i * width + j] = isSame(before[i - 1]!, after[j - 1]!)
        ? common[(i - 1) * width + j - 1]! + 1
        : Math.max(common[(i - 1) * width + j]!, common[i * width + j - 1]!)
    }
  }
  const steps: EditStep<Item>[] = []
  for (let [i, j] = [n, m]; i > 0 || j > 0; ) {
    if (i > 0 && j > 0 && isSame(before[i - 1]!, after[j - 1]!)) {
      steps.push({ type: 'same', before: before[--i]!, after: after[--j]! })
    } else if (j > 0 && (i === 0 || common[i * width + j - 1]! >= common[(i - 1) * width + j]!)) {
      steps.push({ type: 'added', after: after[--j]! })
    } else steps.push({ type: 'removed', before: before[--i]! })
  }
  steps.reverse()
  for (let k = 0; k < tail; k++) {
    steps.push({ type: 'same', before: before[n + k]!, after: after[m + k]! })
  }
  return steps
}

/** What differs between two texts, line by line; of a changed stretch first what went, then what came. */
export const diffLines = (before: readonly string[], after: readonly string[]): DifferenceEntry[] =>
  editScript(before, after).map((step) => ({
    type: step.type,
    text: step.type === 'added' ? step.after : step.before,
  }))
