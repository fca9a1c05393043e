import { Buffer } from 'node:buffer'
import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { outgoingFetch } from '../_shared/outgoing/outgoingFetch.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ url: z.url().max(2000), workspace_id: z.guid() })

const pictures = /^image\/(png|jpeg|webp|gif|svg\+xml|avif|x-icon|vnd\.microsoft\.icon)$/

/**
 * A chosen logo for the page, which cleans it and stores a copy: its own server lets no page read its pixels,
 * and may be gone tomorrow.
 */
export default async function fetchLogo(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { url, workspace_id } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'editor')
  const response = await outgoingFetch(host, url, { timeLimit: 8000, sizeLimit: 3_000_000 })
  const type = response.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase() ?? ''
  if (!response.ok || !pictures.test(type)) {
    throw new Refusal(422, 'no_picture', 'There is no picture at this address.')
  }
  return reply({ type, data: Buffer.from(await response.arrayBuffer()).toString('base64') })
}
