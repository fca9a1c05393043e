import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

/** A mark on a page for the members who prepare an agreement, placed like a field. */
export type Annotation = Row<'inkseal_annotations'>

const annotationRecords = defineRecords({
  table: 'inkseal_annotations',
  key: 'inkseal-annotations',
  scope: 'document_id',
  order: [['created_at', 'asc']],
})

export function useAgreementAnnotations(documentId: string | null | undefined) {
  const { rows: annotations, ...list } = annotationRecords.useList(documentId)
  return {
    annotations,
    ...list,
    addAnnotation: annotationRecords.add,
    updateAnnotation: annotationRecords.update,
    deleteAnnotation: annotationRecords.remove,
  }
}
