const withoutSpace = (text: string) => text.replace(/\s/g, '')

/** What follows on the beginning of a text, however that is broken into lines. */
function restAfter(whole: string, beginning: string): string | undefined {
  const wanted = withoutSpace(beginning)
  let at = 0
  for (let letters = 0; at < whole.length && letters < wanted.length; at += 1) {
    if (/\S/.test(whole[at]!)) letters += 1
  }
  return withoutSpace(whole.slice(0, at)) === wanted ? whole.slice(at) : undefined
}

/**
 * A text after somebody changed what they saw of it, perhaps only its beginning. What they didn't see stays; a text
 * that they saw whole and that was changed since is theirs alone.
 */
export function changedWhole(whole: string, seen: string, own: string, wasCut: boolean): string {
  if (withoutSpace(whole) === withoutSpace(own)) return own
  const rest = restAfter(whole, seen)
  if (rest === undefined) return wasCut ? `${own}\n\n${whole}` : own
  if (!rest.trim()) return own
  if (own.startsWith(seen)) return whole + own.slice(seen.length)
  // It may have been cut within a word.
  const lastWord = /\S*$/.exec(seen)![0]
  return own.endsWith(lastWord) && lastWord ? own + rest : `${own}\n\n${lastWord}${rest.trimEnd()}`
}
