import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { Variables } from '#lib/richText/fillIn.ts'
import { type ScrivanaDocument, updateDocumentLocally } from './documents.ts'

/** Stores the variables that differ from the document's, and leaves those that others fill in. */
export async function changeVariables(
  { id, workspace_id, variables }: ScrivanaDocument,
  next: Variables,
): Promise<void> {
  const before = variables as Variables
  const patch = Object.fromEntries(
    Object.entries(next).filter(([name, value]) => before[name] !== value),
  )
  const removed = Object.keys(before).filter((name) => !(name in next))
  if (Object.keys(patch).length + removed.length === 0) return
  updateDocumentLocally(workspace_id, id, { variables: next as Json })
  await write({
    run: () =>
      callDatabase('change_scrivana_variables', {
        p_document_id: id,
        p_patch: patch as Json,
        p_removed: removed,
      }),
    changes: ['scrivana_documents'],
    failure: 'Failed to save variables',
  })
}
