import { supabase } from '#core/data/client.ts'
import { refreshTables } from '#core/data/queries.ts'

/** Takes back an agreement that could not be sent, so that another try makes no second one. */
export async function discardDraft(documentId: string): Promise<void> {
  await supabase.from('inkseal_documents').delete().match({ id: documentId, status: 'draft' })
  void refreshTables(['inkseal_documents'])
}
