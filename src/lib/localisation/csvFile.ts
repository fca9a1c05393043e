import { type CellPlace, disarm, scanCsv } from '#lib/csv.ts'
import { blanksAround } from './blanks.ts'
import { getLanguage, languageCode, languageNamed } from './languages.ts'
import {
  type Edit,
  type FoundText,
  finished,
  type ParsedFile,
  segmentKey,
  withEdits,
} from './sourceFile.ts'

/** Which columns hold what, counted from 0. Without a column for translations they come behind the last one. */
export interface CsvColumns {
  source: number
  target?: number
}

interface Cell extends CellPlace {
  text: string
}

/** The lines that hold something, in cells. */
export function csvRows(text: string): Cell[][] {
  const rows: Cell[][] = [[]]
  scanCsv(text, undefined, (value, place) => {
    rows.at(-1)!.push({ ...place, text: value })
    if (place.isLast) rows.push([])
  })
  return rows.filter((row) => row.some((cell) => cell.text.trim()))
}

const names = (cells: readonly string[], words: readonly string[]) =>
  cells.findIndex((cell) => words.some((word) => cell.includes(word)))

/** What the names of the columns say. A column of keys holds texts only where there is no other. */
export function guessColumns(header: readonly string[]): CsvColumns {
  const cells = header.map((cell) => cell.trim().toLowerCase())
  const named = names(cells, ['source', 'original'])
  const key = cells.findIndex((cell) => cell.includes('key') || cell === 'id')
  const target = names(cells, ['target', 'translation', 'translated'])
  const text = named >= 0 ? named : cells.findIndex((_, i) => i !== key && i !== target)
  const source = text >= 0 ? text : Math.max(0, key)
  const next = cells.findIndex((_, i) => i !== source && i !== key && i > source)
  const found = target >= 0 && target !== source ? target : next
  return found >= 0 ? { source, target: found } : { source }
}

/** Whether a table has columns for several languages, by the names of its columns. */
export const holdsLanguages = (header: readonly string[], columns = guessColumns(header)) =>
  languageColumns(header, columns.source).size > 1

/** The columns that are named after a language, but for that of the texts. "No" and "ID" in front of them count lines. */
function languageColumns(header: readonly string[], source: number): Map<string, number> {
  const found = new Map<string, number>()
  for (const [i, cell] of header.entries()) {
    const language = languageNamed(cell)
    const isCount = i < source && /^(no|id)$/i.test(cell.trim())
    if (language && i !== source && !isCount && !found.has(language.code)) {
      found.set(language.code, i)
    }
  }
  return found
}

/** Blanks and lines around a text belong to the file, as a column of a table on a screen does. */
const withBlanksOf = (cell: string, text: string) => blanksAround(cell).join(text)

export function parseCsv(text: string, name: string, chosen?: CsvColumns): ParsedFile {
  const [head, ...rows] = csvRows(text)
  const header = head?.map((cell) => cell.text) ?? []
  const { source, target } = chosen ?? guessColumns(header)
  const own = target === undefined ? undefined : languageNamed(header[target] ?? '')
  const columns = languageColumns(header, source)
  // Each language has a column of its own, unless people chose another one.
  const hasSeveral = columns.size > 1 && (target === undefined || own !== undefined)
  const taken = new Set([source, target, ...(hasSeveral ? columns.values() : [])])
  const keyColumn = header.findIndex(
    (cell, i) => !taken.has(i) && /^(id|key|.*[ _-]?key)$/i.test(cell.trim()),
  )
  const kept = rows.filter((row) => row[source]?.text.trim())
  const texts = kept.map((row): FoundText => {
    const key = row[keyColumn]?.text.trim()
    return {
      source_text: row[source]!.text.trim(),
      target_text: (target !== undefined && row[target]?.text.trim()) || undefined,
      ...(hasSeveral && {
        translations: Object.fromEntries(
          [...columns].map(([code, column]) => [code, row[column]?.text.trim() ?? '']),
        ),
      }),
      ...(key && { tags: [key] }),
    }
  })
  const mark = /[,;\t|]/.exec(text.slice(head?.[0]?.to ?? 0))?.[0] ?? ','
  const cellOf = (written: string, original: string) => {
    // What begins with a sign here does so in the source, too, or a spreadsheet would run it.
    const isUsual = original && /^[=+\-@]/.test(written) && written[0] === original.trim()[0]
    const safe = isUsual ? written : disarm(written)
    return /["\r\n,;\t|]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe
  }
  return {
    segments: finished(texts),
    metadata:
      head === undefined
        ? { original_name: name }
        : {
            original_name: name,
            columns: header.map((cell) => cell.trim().toLowerCase()),
            row_count: rows.length,
          },
    file_type: 'csv',
    target_language: own?.code,
    ...(hasSeveral && { languages: [...columns.keys()] }),
    write(translations, language) {
      const code = languageCode(language)
      const column = hasSeveral ? columns.get(code) : target
      const edits = kept.flatMap((row, i): Edit[] => {
        const cell = column === undefined ? undefined : row[column]
        const translated = translations.get(segmentKey(i + 1))?.text ?? ''
        const { source_text } = texts[i]!
        const written = translated && withBlanksOf(row[source]!.text, translated)
        if (cell) {
          return translated === cell.text.trim()
            ? []
            : [{ from: cell.from, to: cell.to, text: cellOf(written, source_text) }]
        }
        const end = row.at(-1)!.to
        // As many cells as there are columns before it.
        const missing = Math.max(1, (column ?? header.length) - row.length + 1)
        return translated || column === undefined
          ? [{ from: end, to: end, text: mark.repeat(missing) + cellOf(written, source_text) }]
          : []
      })
      if (column === undefined && head) {
        const end = head.at(-1)!.to
        edits.push({ from: end, to: end, text: mark + language })
      }
      const heading = column === undefined ? undefined : head?.[column]
      if (heading && own && !hasSeveral && own.code !== code) {
        const next = getLanguage(code)
        const isName = heading.text.trim().length > own.code.length && !heading.text.includes('-')
        const named = (isName && next?.name) || language
        edits.push({ from: heading.from, to: heading.to, text: cellOf(named, '') })
      }
      return withEdits(text, edits)
    },
  }
}
