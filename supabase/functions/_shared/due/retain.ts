import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** So many agreements at a time; the rest follows at once, as work of its own. */
const batch = 200

/** Does what a retention policy says to the agreements that it reaches, each day anew. */
export async function retain(payload: unknown, host: FunctionHost): Promise<void> {
  const id = readText(readObject(payload).policy_id, '')
  const db = asService(host)
  const policy = dataOf(
    await db
      .from('inkseal_retention_policies')
      .select('id')
      .match({ id, is_active: true })
      .maybeSingle(),
  )
  if (!policy) return

  const found = dataOf(await db.rpc('inkseal_next_retained', { p_policy_id: id, p_most: batch }))
  for (const p_document_id of found) {
    dataOf(await db.rpc('inkseal_retain', { p_policy_id: id, p_document_id }))
  }

  if (found.length < batch) return
  dataOf(
    await db.rpc('schedule_work', {
      p_kind: 'inkseal-retention',
      p_payload: { policy_id: id, lane: id },
    }),
  )
}

/** Removes stored files of agreements that are gone. One that is missing already is fine. */
export async function removeFiles(payload: unknown, host: FunctionHost): Promise<void> {
  const paths = readList(readObject(payload).paths).map(String)
  dataOf(await asService(host).storage.from('inkseal-documents').remove(paths))
}
