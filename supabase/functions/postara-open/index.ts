import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { inMail, readPage } from '../_shared/mail/box/openMail.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ messageId: z.guid() })

/** The page of a mail as it came, which the page cleans before it shows it. Opening it changes nothing there. */
export default async function open(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { messageId } = await readBody(request, body)
  return reply(await inMail(person, host, messageId, readPage))
}
