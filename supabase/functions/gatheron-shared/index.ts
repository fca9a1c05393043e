import { z } from 'zod'
import type { SharedRecording } from '#lib/recordings/sharedRecording.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({ token: z.string().max(100) })

/** A recording for whoever has its link. One that has ended plays no more. */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  const link = await openLink(host, 'gatheron', token)
  const found = dataOf(
    await asService(host).rpc('shared_recording', { p_link_id: link.id }),
  ) as unknown as (Omit<SharedRecording, 'url'> & { path: string }) | null
  if (!found)
    throw new Refusal(404, 'not_found', 'This recording is gone. Ask whoever sent the link.')
  const { path, ...shown } = found
  const left = link.expires_at
    ? (Date.parse(link.expires_at) - Date.now()) / 1000
    : Number.POSITIVE_INFINITY
  const expiresIn = Math.max(1, Math.min(left, (shown.duration_seconds ?? 3600) + 900, 6 * 3600))
  const answer: SharedRecording = {
    ...shown,
    url: presign(objectStoreOf(host), { method: 'GET', path, expiresIn }),
  }
  return reply(answer)
})
