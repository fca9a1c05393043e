import { editScript } from '#lib/compare/lines.ts'

/** Two lines word by word. The pieces of each side give its line again. */
export interface LegalWordDiff {
  left: { op: 'equal' | 'delete'; text: string }[]
  right: { op: 'equal' | 'insert'; text: string }[]
}

export interface LegalCompareRow {
  /** "d-" and the place of its first step. */
  id: string
  type: 'unchanged' | 'modified' | 'removed' | 'added'
  leftNum?: number
  rightNum?: number
  leftText: string
  rightText: string
  /** Of a modified line. */
  tokens?: LegalWordDiff
  /** Null until somebody decided. */
  accepted: boolean | null
}

/** The words of a line and the blanks between them, each as a piece of its own. */
const piecesOf = (line: string) => line.split(/(\s+)/)

export function diffLegalWords(leftLine: string, rightLine: string): LegalWordDiff {
  const diff: LegalWordDiff = { left: [], right: [] }
  for (const step of editScript(piecesOf(leftLine), piecesOf(rightLine))) {
    if (step.type === 'same') {
      diff.left.push({ op: 'equal', text: step.before })
      diff.right.push({ op: 'equal', text: step.after })
    } else if (step.type === 'removed') diff.left.push({ op: 'delete', text: step.before })
    else diff.right.push({ op: 'insert', text: step.after })
  }
  return diff
}

/** An earlier text beside a later one, line by line. Blanks at the ends of a line don't count. */
export function diffLegalLines(leftText: string, rightText: string): LegalCompareRow[] {
  const known = new Map<string, number>()
  /** Lines by number, since long texts are compared millions of times. */
  const linesOf = (text: string) =>
    text.split('\n').map((line) => {
      const key = line.trim()
      if (!known.has(key)) known.set(key, known.size)
      return { line, key: known.get(key)! }
    })
  const steps = editScript(linesOf(leftText), linesOf(rightText), (a, b) => a.key === b.key)
  const rows: LegalCompareRow[] = []
  let [left, right] = [0, 0]
  for (let p = 0; p < steps.length; p += 1) {
    const step = steps[p]!
    const next = steps[p + 1]
    const row = { id: `d-${p}`, accepted: null }
    if (step.type === 'same') {
      left += 1
      right += 1
      rows.push({
        ...row,
        type: 'unchanged',
        leftNum: left,
        rightNum: right,
        leftText: step.before.line,
        rightText: step.after.line,
      })
    } else if (step.type === 'removed' && next?.type === 'added') {
      left += 1
      right += 1
      const [leftLine, rightLine] = [step.before.line, next.after.line]
      rows.push({
        ...row,
        type: 'modified',
        leftNum: left,
        rightNum: right,
        leftText: leftLine,
        rightText: rightLine,
        tokens: diffLegalWords(leftLine, rightLine),
      })
      p += 1
    } else if (step.type === 'removed') {
      left += 1
      const leftLine = step.before.line
      rows.push({ ...row, type: 'removed', leftNum: left, leftText: leftLine, rightText: '' })
    } else {
      right += 1
      const rightLine = step.after.line
      rows.push({ ...row, type: 'added', rightNum: right, leftText: '', rightText: rightLine })
    }
  }
  return rows
}
