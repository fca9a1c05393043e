import { type CsvColumns, parseCsv } from './csvFile.ts'
import { parseJsonI18n } from './json.ts'
import { lettersOf } from './letters.ts'
import { parsePlainText } from './plainText.ts'
import { parsePo } from './po.ts'
import type { ParsedFile, Translations } from './sourceFile.ts'
import { parseXliff } from './xliff.ts'
import { parseYamlI18n } from './yaml.ts'

export type SourceKind = 'xliff' | 'csv' | 'json' | 'po' | 'yaml' | 'text'

const kinds: Record<string, SourceKind> = {
  xliff: 'xliff',
  xlf: 'xliff',
  csv: 'csv',
  tsv: 'csv',
  json: 'json',
  arb: 'json',
  po: 'po',
  pot: 'po',
  yaml: 'yaml',
  yml: 'yaml',
  txt: 'text',
  text: 'text',
  md: 'text',
}

export const sourceFileTypes = Object.keys(kinds)
  .map((ending) => `.${ending}`)
  .join()

export const kindOfSource = (name: string): SourceKind | undefined =>
  kinds[/\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? '']

/** What people chose where a file doesn't tell by itself. */
export interface SourceOptions {
  columns?: CsvColumns
  /** The language of the translations that it brings along. */
  own?: string
}

const parsers: Record<
  SourceKind,
  (text: string, name: string, options: SourceOptions) => ParsedFile
> = {
  xliff: (text, name, { own }) => parseXliff(text, name, own),
  csv: (text, name, { columns }) => parseCsv(text, name, columns),
  json: parseJsonI18n,
  po: (text, name, { own }) => parsePo(text, name, own),
  yaml: parseYamlI18n,
  text: parsePlainText,
}

/** The text of a file in whichever letters it is written. Its first mark stays, so that it can be written back. */
export function decodeSource(bytes: Uint8Array): string {
  const decode = (encoding: string, fatal = false) =>
    new TextDecoder(encoding, { ignoreBOM: true, fatal }).decode(bytes)
  const letters = lettersOf(bytes)
  if (letters) return decode(letters)
  try {
    return decode('utf-8', true)
  } catch {
    return decode('windows-1252')
  }
}

export function parseSource(
  name: string,
  bytes: Uint8Array,
  options: SourceOptions = {},
): ParsedFile {
  const kind = kindOfSource(name)
  if (!kind) {
    throw new Error(
      'DOCX import is coming soon. Please use XLIFF, JSON, PO, YAML, CSV, or plain text.',
    )
  }
  return parsers[kind](decodeSource(bytes), name, options)
}

/** The file as it came, in another language: the very same bytes where nothing is another. */
export function writeTranslated(
  name: string,
  bytes: Uint8Array,
  translations: Translations,
  language: string,
  options: SourceOptions = {},
): Uint8Array {
  const text = decodeSource(bytes)
  const translated = parsers[kindOfSource(name) ?? 'text'](text, name, options).write(
    translations,
    language,
  )
  if (translated === text) return bytes
  // A translation of several lines ends them as the file does.
  const isWindows = text.includes('\r\n') && !/(?<!\r)\n/.test(text)
  const whole = isWindows ? translated.replace(/\r?\n/g, '\r\n') : translated
  const encoder = new TextEncoder()
  // Excel takes a table without a mark for one in the old letters again, and shows "Ã¶" for "ö".
  const isOldTable =
    kindOfSource(name) === 'csv' &&
    !text.startsWith('\uFEFF') &&
    encoder.encode(text).length > bytes.length
  return encoder.encode(isOldTable ? `\uFEFF${whole}` : whole)
}
