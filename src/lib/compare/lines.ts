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

/** What differs between two texts, line by line; of a changed stretch first what went, then what came. */
export function diffLines(before: readonly string[], after: readonly string[]): DifferenceEntry[] {
  // Long texts differ in a few places, and what follows the last of them needs no table.
  let tail = 0
  const shorter = Math.min(before.length, after.length)
  while (tail < shorter && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const [n, m] = [before.length - tail, after.length - tail]

  const width = m + 1
  const common = new Uint32Array((n + 1) * width)
  for (let i = 1; i <= n; i++) {
    for (let j = 1; j <= m; j++) {
      common[i * width + j] =
        before[i - 1] === after[j - 1]
          ? common[(i - 1) * width + j - 1]! + 1
          : Math.max(common[(i - 1) * width + j]!, common[i * width + j - 1]!)
    }
  }
  const entries: DifferenceEntry[] = []
  for (let [i, j] = [n, m]; i > 0 || j > 0; ) {
    if (i > 0 && j > 0 && before[i - 1] === after[j - 1]) {
      entries.push({ type: 'same', text: before[i - 1]! })
      i--
      j--
    } else if (j > 0 && (i === 0 || common[i * width + j - 1]! >= common[(i - 1) * width + j]!)) {
      entries.push({ type: 'added', text: after[--j]! })
    } else entries.push({ type: 'removed', text: before[--i]! })
  }
  return [
    ...entries.reverse(),
    ...before.slice(n).map((text): DifferenceEntry => ({ type: 'same', text })),
  ]
}
