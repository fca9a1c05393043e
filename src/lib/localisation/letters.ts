/** Where a file names its letters: XML in its first line, a catalogue in its header. Elsewhere such words are a text. */
const namesLetters = [/^<\?xml[^>]*encoding=["']([\w-]+)/, /^"Content-Type:[^"]*charset=([\w-]+)/im]

/** In which letters a file is written, as far as its first bytes tell. */
export function lettersOf(bytes: Uint8Array): string | undefined {
  const [a, b, c] = bytes
  // Without a mark, letters of two bytes show by the empty half of the first.
  if ((a === 0xff && b === 0xfe) || (a && b === 0)) return 'utf-16le'
  if ((a === 0xfe && b === 0xff) || (a === 0 && b)) return 'utf-16be'
  if (a === 0xef && b === 0xbb && c === 0xbf) return undefined
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 3000))
  const named = namesLetters.map((pattern) => pattern.exec(start)?.[1]).find(Boolean)
  // Many programs write "utf-16" into a file of single bytes.
  if (!named || /^(utf|ucs|unicode|(us-)?ascii$|charset$)/i.test(named)) return undefined
  try {
    return new TextDecoder(named).encoding
  } catch {
    // It names letters that nobody knows.
    return undefined
  }
}
