/*
 * Gives translations to the user as files, in two ways. One puts them back into the stored
 * original: it is fetched, rewritten by the worker behind workOnFile and saved, for one language
 * or for many files together as a zip. The other leaves the original aside and turns the segments
 * into one of the exchange formats in the table below, then records that export. File metadata
 * kept at import steers the first way, because the original has to be read with the same options
 * again.
 */
import { supabase } from '#core/data/client.ts'
import { write } from '#core/data/write.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { type CsvColumns, holdsLanguages } from '#lib/localisation/csvFile.ts'
import { languageCode } from '#lib/localisation/languages.ts'
import type { SourceOptions } from '#lib/localisation/readSource.ts'
import { segmentKey } from '#lib/localisation/sourceFile.ts'
import { readList, readObject } from '#lib/read.ts'
import type { SourceFile, Translation } from '../records/files.ts'
import { keptSegments, type Segment } from '../records/segments.ts'
import {
  exportBilingualHtml,
  exportJson,
  exportPo,
  exportTextReport,
  exportXliff12,
  exportXliff21,
  exportYaml,
} from './exportFormats.ts'
import { workOnFile } from './fileWork.ts'
import { originalOf } from './originalOf.ts'

/**
 * One file in one language. The segments are those of this translation, whose language also goes
 * into the name of the result.
 */
export interface ExportedFile {
  file: SourceFile
  translation: Translation
  segments: readonly Segment[]
}

/** "en.json" becomes "de.json", "shop.json" becomes "shop.de.json", and what is called by this language keeps its name. */
export function nameIn(language: string, name: string, source: string): string {
  // Finds a language tag at the very end, alone or after a dot, underscore or hyphen: "en",
  // "app_en", "app-pt-BR". The ending is not in the way, as the import cuts it off the name.
  const named = /(?<=^|[._-])[A-Za-z]{2,3}(?:[-_](?:[A-Z]{2}|[A-Z][a-z]{3}))?$/.exec(name)
  const own = named && languageCode(named[0])
  if (own === languageCode(language)) return name
  // With source "en" and language "de", "app_en" becomes "app_de", while "shop" has no tag to
  // replace and becomes "shop.de".
  return own === languageCode(source)
    ? name.slice(0, named!.index) + language
    : `${name}.${language}`
}

const nameWith = ({ file, translation }: ExportedFile, ending: string): string =>
  `${nameIn(translation.language, file.name, file.source_language)}.${ending}`

/** Notes that somebody took the texts along: what is written here after that stays, when they come back. */
const noteExport = (translation_id: string, format: string) =>
  write({
    // The client returns a database error instead of throwing it, so it is thrown here to reach
    // the catch below. There it is only logged: a note that fails must not spoil an export that is
    // already saved.
    run: async () => {
      const { error } = await supabase.from('versalo_exports').insert({ translation_id, format })
      if (error) throw error
    },
    changes: ['versalo_exports'],
    failure: false,
  }).catch((error) => console.error('Failed to note an export:', error))

const textIn = ({ target_text }: Segment) => target_text

/**
 * Each text is found again in the original by its segment number and plural form, so both must be
 * as they were at import. Drafts go along, marked as such, and the writer decides by the file's
 * kind what to do with them.
 */
const translated = (
  { file, translation, segments }: ExportedFile,
  original: Blob,
  textOf = textIn,
) =>
  workOnFile('write', {
    file: original,
    name: file.original_name,
    options: readObject(readObject(file.metadata).options) as SourceOptions,
    language: translation.language,
    translations: new Map(
      segments.map((segment) => [
        segmentKey(segment.segment_number, segment.plural_form),
        { text: textOf(segment), isDraft: segment.status === 'draft' },
      ]),
    ),
  })

/**
 * The last part after a dot: "strings.xml" gives "xml", and a name without a dot gives "txt".
 */
const endingOf = (file: SourceFile) => /\.([^.]+)$/.exec(file.original_name)?.[1] ?? 'txt'

/** The original with the translations in it, or with other texts in their places. */
export async function saveTranslatedFile(wanted: ExportedFile, textOf = textIn): Promise<void> {
  const content = await translated(wanted, await originalOf(wanted.file), textOf)
  saveFile(nameWith(wanted, endingOf(wanted.file)), content)
}

/** A table that has a column for each language. */
const hasAllLanguages = ({ metadata }: SourceFile) => {
  // Both were put into the metadata at import: the columns found in the table, and the options
  // under which somebody chose among them.
  const { columns, options } = readObject(metadata)
  const chosen = readObject(options).columns as CsvColumns | undefined
  return holdsLanguages(readList(columns).map(String), chosen)
}

/** All files of a project in all their languages, together. */
export async function saveTranslatedFiles(
  name: string,
  files: readonly SourceFile[],
  translations: readonly Translation[],
): Promise<void> {
  const found = new Map<string, Blob>()
  // Two files may come to the same name. The later one gets a number in front, so that it does not
  // replace the first: with one file collected, a second "shop.de.json" becomes "2-shop.de.json".
  const add = (path: string, content: Blob) => {
    const isTaken = found.has(path)
    found.set(isTaken ? `${found.size + 1}-${path}` : path, content)
  }
  for (const file of files) {
    const original = await originalOf(file)
    // A table goes from language to language: the output of one round is the input of the next, so
    // the rounds have to run one after the other. Other files start from the untouched original
    // each time and give one result per language.
    let whole = original
    for (const translation of translations.filter(({ file_id }) => file_id === file.id)) {
      const segments = await keptSegments.read(translation.id)
      const wanted = { file, translation, segments }
      if (hasAllLanguages(file)) whole = await translated(wanted, whole)
      else add(nameWith(wanted, endingOf(file)), await translated(wanted, original))
    }
    // Added once, after the last language, under its original name, since it belongs to no single
    // language.
    if (hasAllLanguages(file)) add(file.original_name, whole)
  }
  // A single result is saved as it is. The zip library is loaded only when there is something to
  // pack.
  const [only, ...others] = found
  if (only && others.length === 0) return saveFile(...only)
  const { zipSync } = await import('fflate')
  const bytes = await Promise.all(
    [...found].map(
      async ([path, content]): Promise<[string, Uint8Array]> => [
        path,
        new Uint8Array(await content.arrayBuffer()),
      ],
    ),
  )
  saveFile(`${name}.zip`, new Blob([zipSync(Object.fromEntries(bytes)) as BlobPart]))
}

interface ExchangeFormat {
  key: string
  label: string
  ending: string
  type: string
  write: (segments: readonly Segment[], source: string, target: string, name: string) => string
}

/**
 * The key is what gets recorded for an export, so a changed key no longer matches older records.
 * Formats may share an ending, and then their files get the same name.
 */
export const exchangeFormats: readonly ExchangeFormat[] = [
  {
    key: 'xliff12',
    label: 'XLIFF 1.2',
    ending: 'xlf',
    type: 'application/xliff+xml',
    write: exportXliff12,
  },
  {
    key: 'xliff21',
    label: 'XLIFF 2.1',
    ending: 'xlf',
    type: 'application/xliff+xml',
    write: exportXliff21,
  },
  {
    key: 'po',
    label: 'Gettext PO',
    ending: 'po',
    type: 'text/x-gettext-translation',
    write: exportPo,
  },
  {
    key: 'json',
    label: 'JSON, nested',
    ending: 'json',
    type: 'application/json',
    // Wrapped rather than passed directly: the second argument of exportJson is a switch for
    // nesting, and the source language would land there.
    write: (segments) => exportJson(segments),
  },
  {
    key: 'json-flat',
    label: 'JSON, flat',
    ending: 'json',
    type: 'application/json',
    write: (segments) => exportJson(segments, false),
  },
  {
    key: 'yaml',
    label: 'YAML',
    ending: 'yml',
    type: 'application/yaml',
    write: (segments) => exportYaml(segments),
  },
  {
    key: 'html',
    label: 'Page for review',
    ending: 'html',
    type: 'text/html',
    write: exportBilingualHtml,
  },
  {
    key: 'text',
    label: 'Plain text',
    ending: 'txt',
    type: 'text/plain',
    write: (segments, source, target) => exportTextReport(segments, source, target),
  },
]

export function saveForExchange(format: ExchangeFormat, wanted: ExportedFile): void {
  const { file, translation, segments } = wanted
  const text = format.write(
    segments,
    file.source_language,
    translation.language,
    file.original_name,
  )
  // Saved first and noted afterwards without waiting, so the user has the file whatever becomes of
  // the note.
  saveTextFile(nameWith(wanted, format.ending), text, `${format.type};charset=utf-8`)
  void noteExport(translation.id, format.key)
}
