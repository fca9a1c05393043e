export interface DiffOperation {
  type: 'equal' | 'delete' | 'insert'
  text: string
}

/** Beyond it the table of common lengths, a square of this, would take too long. */
const MAX_DIFF_TOKENS = 3000

/** Words and the white space between them. */
const tokensOf = (text: string): string[] => text.match(/\s+|\S+/g) ?? []

/** What a new text changes in an old one, word by word. */
export function diffWords(before: string, after: string): DiffOperation[] {
  const old = tokensOf(before)
  const next = tokensOf(after)
  const whole: DiffOperation[] = [
    { type: 'delete', text: before },
    { type: 'insert', text: after },
  ]
  if (old.length === 0 || next.length === 0) return whole.filter(({ text }) => text !== '')
  if (old.length > MAX_DIFF_TOKENS || next.length > MAX_DIFF_TOKENS) return whole

  // The longest common sequence of every pair of rests.
  const width = next.length + 1
  const common = new Uint16Array((old.length + 1) * width)
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = next.length - 1; j >= 0; j--) {
      common[i * width + j] =
        old[i] === next[j]
          ? common[(i + 1) * width + j + 1]! + 1
          : Math.max(common[(i + 1) * width + j]!, common[i * width + j + 1]!)
    }
  }

  const operations: DiffOperation[] = []
  const add = (type: DiffOperation['type'], text: string) => {
    const last = operations.at(-1)
    if (last?.type === type) last.text += text
    else operations.push({ type, text })
  }
  let [i, j] = [0, 0]
  while (i < old.length || j < next.length) {
    const isOldLeft = i < old.length
    if (isOldLeft && old[i] === next[j]) {
      add('equal', old[i]!)
      i += 1
      j += 1
    } else if (
      isOldLeft &&
      (j >= next.length || common[(i + 1) * width + j]! >= common[i * width + j + 1]!)
    ) {
      add('delete', old[i++]!)
    } else add('insert', next[j++]!)
  }
  return operations
}
