export interface MarkedRun {
  text: string
  mark?: 'code' | 'bold' | 'italic'
}

/** At the same place, the first of them counts. */
const marks = [
  ['code', /`([^`]+)`/],
  ['bold', /\*\*([^*]+)\*\*/],
  ['italic', /(?<!\*)\*([^*]+)\*(?!\*)/],
] as const

/** A short text by its marks: **bold**, *italic* and `code`. They don't nest, and one that isn't closed stays as typed. */
export function splitMarks(text: string): MarkedRun[] {
  const runs: MarkedRun[] = []
  let rest = text
  while (rest) {
    const [first] = marks
      .flatMap(([mark, pattern]) => {
        const found = pattern.exec(rest)
        return found ? [{ mark, found }] : []
      })
      .sort((a, b) => a.found.index - b.found.index)
    if (!first) return [...runs, { text: rest }]
    const { mark, found } = first
    if (found.index > 0) runs.push({ text: rest.slice(0, found.index) })
    runs.push({ text: found[1]!, mark })
    rest = rest.slice(found.index + found[0].length)
  }
  return runs
}
