import type { SupabaseClient } from '@supabase/supabase-js'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { columnsOfCorrection } from '#lib/extraction/unifiedExtractionSchema.ts'
import {
  applyExtractionCorrection,
  type ExtractionBlock,
  parseExtractionBlocks,
} from '#lib/notes/extractionBlocks.ts'
import { readText } from '#lib/read.ts'
import { containing } from '#lib/searchPattern.ts'
import type { EquityDocument } from '../../../records/documents.ts'
import { type ExtractionTable, extractionTables, readCorrection } from './extractionSchema.ts'

/** A record that was read from a document's file. */
export interface ExtractionHit {
  table: ExtractionTable
  rowId: string
  rowLabel: string
  block: ExtractionBlock
}

// The library can't type a table that is chosen at run time.
const rowsOf = ({ table }: ExtractionTable) => (supabase as unknown as SupabaseClient).from(table)

const previewKey = 'sharewick-doc-preview-extractions'

/** The file's name as it stands in the notes, with nothing in it that a search would take as a wildcard. */
const patternFor = (fileName: string) => containing(JSON.stringify(fileName).slice(1, -1))

async function hitsIn(
  table: ExtractionTable,
  companyId: string,
  fileName: string,
): Promise<ExtractionHit[]> {
  const { data, error } = await rowsOf(table)
    .select(['id', 'notes', ...table.names].join())
    .eq('company_id', companyId)
    .ilike('notes', patternFor(fileName))
    .limit(50)
  if (error) {
    console.error(`DocumentPreviewDialog: ${table.table} query failed`, error)
    return []
  }
  return ((data ?? []) as unknown as Record<string, unknown>[]).flatMap((row) => {
    const blocks = parseExtractionBlocks(readText(row.notes, '')).blocks.filter(
      ({ provenance }) => provenance.source_file === fileName,
    )
    if (blocks.length === 0) return []
    const block = blocks.reduce((best, next) => (next.version > best.version ? next : best))
    const rowLabel = table.names.map((name) => readText(row[name], '')).join(' ')
    return [{ table, rowId: String(row.id), rowLabel, block }]
  })
}

/** All records that were read from a document's file, the latest reading first. */
export async function loadPreviewExtractions({
  company_id,
  file_name,
}: Pick<EquityDocument, 'company_id' | 'file_name'>): Promise<ExtractionHit[]> {
  if (!file_name) return []
  const hits = await Promise.all(
    extractionTables.map((table) => hitsIn(table, company_id, file_name)),
  )
  const time = ({ block }: ExtractionHit) => block.extracted_at ?? ''
  return hits.flat().sort((a, b) => (time(a) < time(b) ? 1 : -Number(time(a) > time(b))))
}

export const previewExtractions = (document: EquityDocument) =>
  tableQuery({
    key: [previewKey, document.company_id, document.file_name],
    tables: extractionTables.map(({ table }) => table),
    read: () => loadPreviewExtractions(document),
  })

interface Corrector {
  id: string
  email?: string | undefined
}

/** Corrects one value that was read, in the reading and in the record itself. */
export const correctExtraction = (
  { table, rowId, block }: ExtractionHit,
  field: string,
  text: string,
  user: Corrector | null | undefined,
): Promise<void> =>
  write({
    run: async () => {
      const value = readCorrection(field, text)
      const changed = new BackendError(
        'conflict',
        'The extraction record changed — reopen the preview and retry.',
      )
      const row = dataOf(
        await rowsOf(table).select('id, notes, updated_at').eq('id', rowId).maybeSingle(),
      ) as { notes: string | null; updated_at: string } | null
      if (!row) throw new Error('Record not found')
      const corrected = applyExtractionCorrection({
        notes: row.notes,
        version: block.version,
        field,
        nextValue: value,
        by: user?.email,
        byUserId: user?.id,
      })
      if (!corrected) throw changed
      const written = dataOf(
        await rowsOf(table)
          .update({ notes: corrected.notes, ...columnsOfCorrection(block.doc_kind, field, value) })
          // Notes are written back whole: what someone else wrote meanwhile must not get lost.
          .match({ id: rowId, updated_at: row.updated_at })
          .select('id'),
      )
      if (!written?.length) throw changed
      await queryClient.invalidateQueries({ queryKey: [previewKey] })
    },
    changes: [table.table],
    success: 'Field updated',
  })

/** Corrects what was read, in the name of whoever is signed in. */
export function useExtractionCorrection() {
  const { user } = useAuth()
  return (hit: ExtractionHit, field: string, text: string) =>
    correctExtraction(hit, field, text, user)
}
