import { type FoundText, finished, type ParsedFile, segmentKey, withEdits } from './sourceFile.ts'

/** Each line is a text of its own; the blanks around it belong to the file. */
export function parsePlainText(text: string, name: string): ParsedFile {
  const texts: FoundText[] = []
  const places: number[] = []
  for (const match of text.matchAll(/[^\r\n]+/g)) {
    const line = match[0].replace(/^\uFEFF/, '')
    const words = line.trim()
    // A line such as "---" only parts others.
    if (!/[\p{L}\p{N}]/u.test(words)) continue
    texts.push({ source_text: words })
    places.push(match.index + match[0].indexOf(words))
  }
  return {
    segments: finished(texts),
    metadata: { original_name: name, line_count: texts.length, format: 'plain-text' },
    file_type: 'text',
    write: (translations) =>
      withEdits(
        text,
        places.flatMap((from, i) => {
          const { source_text } = texts[i]!
          const translated = translations.get(segmentKey(i + 1))?.text.trim()
          return translated && translated !== source_text
            ? [{ from, to: from + source_text.length, text: translated.replace(/[\r\n]+/g, ' ') }]
            : []
        }),
      ),
  }
}
