import { supabase } from '#core/data/client.ts'
import { write } from '#core/data/write.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import type { SourceOptions } from '#lib/localisation/readSource.ts'
import { segmentKey } from '#lib/localisation/sourceFile.ts'
import { readObject } from '#lib/read.ts'
import type { SourceFile, Translation } from '../records/files.ts'
import type { Segment } from '../records/segments.ts'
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

export interface ExportedFile {
  file: SourceFile
  translation: Translation
  segments: readonly Segment[]
}

/** "en.json" becomes "de.json", and "shop.json" becomes "shop.de.json". */
function nameWith({ file, translation }: ExportedFile, ending: string): string {
  const { language } = translation
  const named = file.name.replace(
    new RegExp(`(^|[._-])${file.source_language}$`, 'i'),
    (_, before) => before + language,
  )
  return `${named === file.name ? `${file.name}.${language}` : named}.${ending}`
}

/** Notes that somebody took the texts along: what is written here after that stays, when they come back. */
const noteExport = (translation_id: string, format: string) =>
  write({
    run: async () => {
      const { error } = await supabase.from('versalo_exports').insert({ translation_id, format })
      if (error) throw error
    },
    changes: ['versalo_exports'],
    failure: false,
  }).catch((error) => console.error('Failed to note an export:', error))

/** The original with the translations in it, or with other texts in their places. */
export async function saveTranslatedFile(
  wanted: ExportedFile,
  textOf = ({ target_text }: Segment) => target_text,
): Promise<void> {
  const { file, translation, segments } = wanted
  const content = await workOnFile('write', {
    file: await originalOf(file),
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
  const [, ending = 'txt'] = /\.([^.]+)$/.exec(file.original_name) ?? []
  saveFile(nameWith(wanted, ending), content)
}

interface ExchangeFormat {
  key: string
  label: string
  ending: string
  type: string
  write: (segments: readonly Segment[], source: string, target: string, name: string) => string
}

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
  saveTextFile(nameWith(wanted, format.ending), text, `${format.type};charset=utf-8`)
  void noteExport(translation.id, format.key)
}
