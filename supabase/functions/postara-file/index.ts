import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { inMail, readFile } from '../_shared/mail/box/openMail.ts'
import { readBody } from '../_shared/readBody.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ messageId: z.guid(), part: z.string().regex(/^\d+(\.\d+)*$/) })

/** A file that came with a mail, to be saved: never a page that a browser would open by itself. */
export default async function file(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { messageId, part } = await readBody(request, body)
  const { name, bytes } = await inMail(person, host, messageId, (box, uid, structure) =>
    readFile(box, uid, structure, part),
  )
  return new Response(new Uint8Array(bytes), {
    headers: {
      'content-type': 'application/octet-stream',
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
      'x-content-type-options': 'nosniff',
    },
  })
}
