export interface DiffToken {
  text: string
  type: 'same' | 'added' | 'removed'
}

/** What was taken away and what was added, along the longest run that both lists share. */
function difference(old: readonly string[], now: readonly string[]): DiffToken[] {
  // Nobody compares books word by word, and the table would be larger than the window's room.
  if (old.length * now.length > 9_000_000) {
    const whole = (pieces: readonly string[]) =>
      pieces.join(pieces.some((each) => !each.trim()) ? '' : ' ')
    return [
      { text: whole(old), type: 'removed' },
      { text: whole(now), type: 'added' },
    ]
  }
  const width = now.length + 1
  const table = new Uint16Array((old.length + 1) * width)
  for (let i = 1; i <= old.length; i += 1) {
    for (let j = 1; j <= now.length; j += 1) {
      table[i * width + j] =
        old[i - 1] === now[j - 1]
          ? table[(i - 1) * width + j - 1]! + 1
          : Math.max(table[i * width + j - 1]!, table[(i - 1) * width + j]!)
    }
  }
  const tokens: DiffToken[] = []
  let [i, j] = [old.length, now.length]
  while (i > 0 || j > 0) {
    if (i > 0 && j > 0 && old[i - 1] === now[j - 1]) {
      tokens.push({ text: old[i - 1]!, type: 'same' })
      i -= 1
      j -= 1
    } else if (j > 0 && (i === 0 || table[i * width + j - 1]! >= table[(i - 1) * width + j]!)) {
      j -= 1
      tokens.push({ text: now[j]!, type: 'added' })
    } else {
      i -= 1
      tokens.push({ text: old[i]!, type: 'removed' })
    }
  }
  return tokens.reverse()
}

export const wordDiff = (old: string, now: string): DiffToken[] =>
  difference(old.match(/\S+/g) ?? [], now.match(/\S+/g) ?? [])

/** The same with the blanks between the words, so that the pieces give back the texts. */
export const tokenDiff = (old: string, now: string): DiffToken[] =>
  difference(old.match(/\s+|\S+/g) ?? [], now.match(/\s+|\S+/g) ?? [])
