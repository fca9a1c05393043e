import { type NewRow, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** States of an agreement's file that someone kept. The database numbers them. */
const versionRecords = defineRecords({
  table: 'inkseal_document_versions',
  key: 'inkseal-versions',
  scope: 'document_id',
  order: [['version_number', 'desc']],
})

const tables = ['inkseal_document_versions'] as const

const createVersion = (version: NewRow<'inkseal_document_versions'>) =>
  write({
    run: async () =>
      dataOf(await supabase.from('inkseal_document_versions').insert(version).select().single()),
    changes: tables,
    success: 'Version saved',
    failure: 'Failed to save version',
  })

const deleteVersion = (id: string) =>
  write({
    run: async () => {
      const gone = dataOf(
        await supabase.from('inkseal_document_versions').delete().eq('id', id).select('id'),
      )
      if (!gone?.length) throw new BackendError('refused', 'This version is no longer there.')
    },
    changes: tables,
    success: 'Version deleted',
    failure: 'Failed to delete version',
  })

export function useAgreementVersions(documentId: string | null | undefined) {
  const { rows: versions, ...list } = versionRecords.useList(documentId)
  return { versions, ...list, createVersion, deleteVersion }
}
