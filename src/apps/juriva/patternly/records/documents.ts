import type { Row } from '#core/data/client.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** Without the texts. */
const columns = [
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
  columns,
  order: [['created_at', 'desc']],
  messages: { removed: 'Document deleted' },
})

export type GeneratedDocument = Pick<Row<'patternly_generated_documents'>, (typeof columns)[number]>

export const generateDocument = (asked: BodyOf<'patternly-generate'>) =>
  write({
    run: () => callFunction('patternly-generate', asked),
    changes: ['patternly_generated_documents'],
    failure: 'The document wasn’t made',
  })
