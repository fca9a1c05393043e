export interface PatternWork {
  source: string
  flags: string
  texts: readonly string[]
}

/** Where an expression matches, three numbers each: which text, from where, how many characters. */
self.onmessage = ({ data: { source, flags, texts } }: MessageEvent<PatternWork>) => {
  const pattern = new RegExp(source, flags)
  const found: number[] = []
  for (const [index, text] of texts.entries()) {
    for (const match of text.matchAll(pattern)) found.push(index, match.index, match[0].length)
  }
  self.postMessage(Int32Array.from(found))
}
