import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ signer_id: z.uuid(), code: z.string().trim().min(4).max(200) })

/** Sets what a signer must type beside their link. It is kept as a digest, and nobody reads it again. */
export default async function setAccessCode(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { signer_id, code } = await readBody(request, body)
  // The database lets only its sender touch a signer of a sent agreement, whatever changes.
  const found = await db
    .from('inkseal_signers')
    .update({ auth_method: 'access_code' })
    .eq('id', signer_id)
    .select('id')
  if (found.error) throw databaseRefusal(found.error)
  if (found.data.length === 0)
    throw new Refusal(404, 'not_found', 'This signer is not yours to change.')
  dataOf(
    await asService(host)
      .from('inkseal_access_codes')
      .upsert({ signer_id, digest: keyedDigest(host, `access ${signer_id} ${code}`) }),
  )
  return reply({ success: true })
}
