import { diffLines } from './lines.ts'

/** A stretch of words that somebody changed, by its place in the former text. */
interface Edit {
  from: number
  to: number
  words: string[]
}

/** More comparisons than this would be felt while typing. */
const most = 4_000_000

const wordsIn = (text: string) => text.split(/(\s+)/).filter(Boolean)

function editsBetween(before: readonly string[], after: readonly string[]): Edit[] {
  const edits: Edit[] = []
  let at = 0
  let open: Edit | undefined
  for (const { type, text } of diffLines(before, after)) {
    if (type === 'same') {
      at += 1
      open = undefined
      continue
    }
    if (!open) {
      open = { from: at, to: at, words: [] }
      edits.push(open)
    }
    if (type === 'added') open.words.push(text)
    else {
      at += 1
      open.to = at
    }
  }
  return edits
}

const isInsertion = ({ from, to }: Edit) => from === to

/**
 * A text that two people changed, with the words of both. Nothing where they changed the same words, or two that stand
 * side by side, as in a date: then one of them has to choose.
 */
export function mergeText(before: string, own: string, theirs: string): string | undefined {
  if (!before.trim()) return undefined
  const [was, mine, other] = [before, own, theirs].map(wordsIn) as [string[], string[], string[]]
  if (was.length * Math.max(mine.length, other.length) > most) return undefined
  const edits = [
    ...editsBetween(was, other).map((edit) => ({ edit, isOwn: false })),
    ...editsBetween(was, mine).map((edit) => ({ edit, isOwn: true })),
  ].sort((a, b) => a.edit.from - b.edit.from || a.edit.to - b.edit.to)
  const parts: string[] = []
  let at = 0
  let last: (typeof edits)[number] | undefined
  for (const next of edits) {
    const { from, to, words } = next.edit
    if (last && last.isOwn !== next.isOwn && from - last.edit.to < 2) {
      const isSame = JSON.stringify(last.edit) === JSON.stringify(next.edit)
      if (isSame) continue
      // Both wrote on at the same place: each keeps a sentence of their own.
      if (!(isInsertion(last.edit) && isInsertion(next.edit) && from === last.edit.from)) {
        return undefined
      }
      if (!/\s$/.test(parts.at(-1) ?? ' ') && !/^\s/.test(words[0]!)) parts.push(' ')
    }
    parts.push(...was.slice(at, from), ...words)
    at = to
    last = next
  }
  return [...parts, ...was.slice(at)].join('')
}
