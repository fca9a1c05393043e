import { type CellPlace, disarm, scanCsv } from '#lib/csv.ts'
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

/** Blanks and lines around a text belong to the file, as a column of a table on a screen does. */
const withBlanksOf = (cell: string, text: string) =>
  /^\s*/.exec(cell)![0] + text + /\s*$/.exec(cell)![0]

export function parseCsv(text: string, name: string, chosen?: CsvColumns): ParsedFile {
  const [head, ...rows] = csvRows(text)
  const header = head?.map((cell) => cell.text) ?? []
  const { source, target } = chosen ?? guessColumns(header)
  const keyColumn = header.findIndex(
    (cell, i) => i !== source && i !== target && /^(id|key|.*[ _-]?key)$/i.test(cell.trim()),
  )
  const heading = target === undefined ? undefined : head?.[target]
  const own = heading && languageNamed(heading.text)
  const kept = rows.filter((row) => row[source]?.text.trim())
  const texts = kept.map((row): FoundText => {
    const key = row[keyColumn]?.text.trim()
    return {
      source_text: row[source]!.text.trim(),
      target_text: (target !== undefined && row[target]?.text.trim()) || undefined,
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
    write(translations, language) {
      const edits = kept.flatMap((row, i): Edit[] => {
        const { source_text, target_text = '' } = texts[i]!
        const translated = translations.get(segmentKey(i + 1))?.text ?? ''
        const written = translated && withBlanksOf(row[source]!.text, translated)
        const cell = target === undefined ? undefined : row[target]
        if (cell) {
          return translated === target_text
            ? []
            : [{ from: cell.from, to: cell.to, text: cellOf(written, source_text) }]
        }
        const end = row.at(-1)!.to
        // As many cells as there are columns before it.
        const missing = Math.max(1, (target ?? header.length) - row.length + 1)
        return translated || target === undefined
          ? [{ from: end, to: end, text: mark.repeat(missing) + cellOf(written, source_text) }]
          : []
      })
      if (target === undefined && head) {
        const end = head.at(-1)!.to
        edits.push({ from: end, to: end, text: mark + language })
      }
      if (heading && own && own.code !== languageCode(language)) {
        const next = getLanguage(languageCode(language))
        const isName = heading.text.trim().length > own.code.length && !heading.text.includes('-')
        const named = (isName && next?.name) || language
        edits.push({ from: heading.from, to: heading.to, text: cellOf(named, '') })
      }
      return withEdits(text, edits)
    },
  }
}
