import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'

/** Refuses whoever can't see this agreement. */
export async function requireAgreement({ db }: Caller, documentId: string): Promise<void> {
  const data = dataOf(
    await db.from('inkseal_documents').select('id').eq('id', documentId).maybeSingle(),
  )
  if (!data)
    throw new Refusal(404, 'not_found', 'This agreement doesn’t exist, or is not open to you.')
}

/** Refuses everyone but its sender: nobody sends, reminds or collects signatures in a colleague's name. */
export async function requireOwnAgreement({ db }: Caller, documentId: string): Promise<void> {
  const { error } = await db.rpc('inkseal_require_own', { p_document_id: documentId })
  if (error) throw databaseRefusal(error)
}
