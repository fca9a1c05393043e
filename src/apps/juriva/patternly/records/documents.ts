import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError } from '#core/data/errors.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'

/** Without the texts. */
export const documentColumns = [
  'id',
  'workspace_id',
  'template_id',
  'template_version',
  'template_title',
  'title',
  'language',
  'output_format',
  'is_personal',
  'signature_required',
  'signature_parties',
  'bulk_run_id',
  'delivery_status',
  'delivery_target',
  'delivery_meta',
  'delivered_at',
  'created_by',
  'created_at',
] as const

export const documents = defineRecords({
  table: 'patternly_generated_documents',
  key: 'patternly-documents',
  scope: 'workspace_id',
  columns: documentColumns,
  order: [['created_at', 'desc']],
})

export type GeneratedDocument = Pick<
  Row<'patternly_generated_documents'>,
  (typeof documentColumns)[number]
>

export const generateDocument = (asked: BodyOf<'patternly-generate'>) =>
  write({
    run: () => callFunction('patternly-generate', asked),
    changes: ['patternly_generated_documents'],
    failure: 'The document wasn’t made',
  })

const table = () => supabase.from('patternly_generated_documents')

/** Changes many documents at once, and says how many of them it could change. */
const changeMany = (
  chosen: readonly GeneratedDocument[],
  change: (ids: string[]) => PromiseLike<{ data: { id: string }[] | null; error: unknown }>,
  success: string,
) =>
  write({
    run: async () => {
      const ids = chosen.map(({ id }) => id)
      const changed = await inParts(ids, change)
      if (changed.length === 0) throw new BackendError('refused', 'These documents aren’t yours.')
      return changed.length
    },
    changes: ['patternly_generated_documents'],
    success: (count) =>
      count === chosen.length
        ? success
        : `This was done to ${count} of ${chosen.length} documents. The others aren’t yours, or were deleted.`,
  })

export const deleteDocuments = (chosen: readonly GeneratedDocument[]) =>
  changeMany(
    chosen,
    (ids) => table().delete().in('id', ids).select('id'),
    chosen.length === 1 ? 'Document deleted' : `${plural(chosen.length, 'document')} deleted`,
  )

/** For what was marked by mistake: it leaves the figures again. */
export const unmarkDelivered = (chosen: readonly GeneratedDocument[]) =>
  changeMany(
    chosen,
    (ids) =>
      table()
        .update({
          delivery_status: null,
          delivery_target: null,
          delivery_meta: {},
          delivered_at: null,
        })
        .in('id', ids)
        .select('id'),
    'No longer marked as delivered',
  )

export const markDelivered = (
  chosen: readonly GeneratedDocument[],
  delivery: RowChange<'patternly_generated_documents'>,
  via: string,
) =>
  changeMany(
    chosen,
    (ids) => table().update(delivery).in('id', ids).select('id'),
    `Marked as delivered via ${via}`,
  )
