import { countWords } from './countWords.ts'

/** A text of a file, with what the file says about it. */
export interface ParsedSegment {
  /** From 1, over the texts that are kept, in the order of the file. */
  segment_number: number
  source_text: string
  /** A translation that the file brings along. */
  target_text?: string
  /** Of a file that holds several languages: the translation into each, by its code. */
  translations?: Record<string, string>
  /** That translation is only a proposal. */
  isDraft?: boolean
  /** The key of a text, or what the program's makers say to it. */
  tags?: string[]
  word_count: number
  char_count: number
  /** What keeps two places with the same words apart. */
  context_before?: string
  context_after?: string
  /** Of a text that depends on a number: its other source, and the translations of all forms. */
  plural?: { source: string; targets: string[] }
  /** Of the last form of a text that has a key for each: the names of all that there are. */
  forms?: string[]
}

export type FoundText = Omit<ParsedSegment, 'segment_number' | 'word_count' | 'char_count'>

export interface Translation {
  text: string
  isDraft?: boolean
}

/** All segments of a file in one language by `segmentKey`, empty where nobody translated them yet. */
export type Translations = ReadonlyMap<string, Translation>

export const segmentKey = (number: number, form = 0): string =>
  form ? `${number}.${form}` : String(number)

export interface ParsedFile {
  segments: ParsedSegment[]
  metadata: Record<string, string | number | string[]>
  file_type: 'xliff' | 'csv' | 'text'
  source_language?: string
  target_language?: string
  /** Of a file that holds several languages: those into which it is translated. */
  languages?: string[]
  /** How the file forms plurals in its own language, where it says so. */
  pluralRule?: string
  /** The same file with these translations in it, and nothing else changed but the name of its language. */
  write: (translations: Translations, language: string) => string
}

/** The last step of every parser. */
export const finished = (texts: readonly FoundText[]): ParsedSegment[] =>
  texts.map((text, i) => ({
    ...text,
    segment_number: i + 1,
    word_count: countWords(text.source_text),
    char_count: text.source_text.length,
  }))

export interface Edit {
  from: number
  to: number
  text: string
}

/** A text with other words in some places. */
export function withEdits(text: string, edits: readonly Edit[]): string {
  const parts: string[] = []
  let at = 0
  for (const edit of edits.toSorted((a, b) => a.from - b.from)) {
    parts.push(text.slice(at, edit.from), edit.text)
    at = edit.to
  }
  return parts.join('') + text.slice(at)
}
