/*
 * Makes, lists, deletes and marks generated documents. The query and the GeneratedDocument type
 * both come from one list of columns, so a column added there is fetched and typed at once. Making
 * a document is left to a server function, while deleting and marking go through the record set's
 * bulk calls.
 */
import type { Row, RowChange } from '#core/data/client.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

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

/**
 * The newest documents come first.
 */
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

/**
 * The function writes the row itself, so the table is named here as changed.
 */
export const generateDocument = (asked: BodyOf<'patternly-generate'>) =>
  write({
    run: () => callFunction('patternly-generate', asked),
    changes: ['patternly_generated_documents'],
    failure: 'The document wasn’t made',
  })

/**
 * Shared by the bulk calls below, which are told what to call the things and how to name one.
 */
const words = { noun: 'document', nameOf: ({ title }: GeneratedDocument) => title }

export const deleteDocuments = (chosen: readonly GeneratedDocument[]) =>
  documents.removeMany(chosen, words)

/** For what was marked by mistake: it leaves the figures again. */
export const unmarkDelivered = (chosen: readonly GeneratedDocument[]) =>
  documents.updateMany(
    chosen,
    { delivery_status: null, delivery_target: null, delivery_meta: {}, delivered_at: null },
    { ...words, done: 'no longer marked as delivered' },
  )

/**
 * Writes the same values to each chosen document. unmarkDelivered resets just the four delivery
 * columns, so anything else passed in here would outlast an unmarking.
 */
export const markDelivered = (
  chosen: readonly GeneratedDocument[],
  delivery: RowChange<'patternly_generated_documents'>,
  via: string,
) => documents.updateMany(chosen, delivery, { ...words, done: `marked as delivered via ${via}` })
