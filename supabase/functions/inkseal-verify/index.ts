import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ id: z.uuid(), sha256: z.string().regex(/^[0-9a-f]{64}$/) })

/**
 * Whether a file belongs to the agreement of a certificate. Only its digest comes here, and nothing is told
 * to anyone who doesn't have the file itself.
 */
export default openToOutsiders(async (request, host) => {
  const { id, sha256 } = await readBody(request, body)
  const data = dataOf(
    await asService(host).rpc('inkseal_find_file', {
      p_document_id: id,
      p_sha256: sha256,
    }),
  )
  return reply({ match: data })
})
