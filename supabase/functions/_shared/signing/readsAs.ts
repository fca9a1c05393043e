const letters = (text: string) => text.replace(/\s+/g, '')

interface Further {
  /** What stands before and after the text of each page. */
  around: readonly (readonly string[])[]
  /** Of tables that go on: repeated at the top of a page. */
  heads: readonly string[]
  /** What may stand anywhere, such as the description of a picture. */
  asides: readonly string[]
}

/** Whether the pages of a file say a text, letter by letter, and nothing else. Blanks and line ends don't count. */
export function readsAs(
  pages: readonly string[],
  text: string,
  { around, heads, asides }: Further,
): boolean {
  const bodies: string[] = []
  for (const [i, page] of pages.entries()) {
    const [before = '', after = ''] = (around[i] ?? []).map(letters)
    const all = letters(page)
    if (all.length < before.length + after.length) return false
    if (!all.startsWith(before) || !all.endsWith(after)) return false
    bodies.push(all.slice(before.length, all.length - after.length))
  }
  const turn = '\f'
  const found = bodies.join(turn)
  const wanted = letters(text)
  const passed = [
    turn,
    ...heads.map((head) => turn + letters(head)),
    ...asides.map(letters).filter(Boolean),
  ]
  const tried = new Set<string>()
  const goesOn = (at: number, place: number): boolean => {
    for (let i = at, j = place; ; i += 1, j += 1) {
      const next = passed.filter((one) => found.startsWith(one, i))
      if (next.length > 0) {
        // The same text may be an aside or the text itself: either way may be the right one.
        const key = `${i} ${j}`
        if (tried.has(key)) return false
        tried.add(key)
        if (next.some((one) => goesOn(i + one.length, j))) return true
      }
      if (found[i] !== wanted[j]) return false
      if (i >= found.length) return true
    }
  }
  return goesOn(0, 0)
}
