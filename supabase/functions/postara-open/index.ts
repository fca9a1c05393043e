import type { MessageStructureObject } from 'imapflow'
import { z } from 'zod'
import { apartFromPictures } from '#lib/mail/withPictures.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import type { Box } from '../_shared/mail/box/openBox.ts'
import { inMail, readPage } from '../_shared/mail/box/openMail.ts'
import { filesOf } from '../_shared/mail/box/readHead.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ messageId: z.guid() })

/** The page of a mail as it came, which the page cleans before it shows it. Opening it changes nothing there. */
export default async function open(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { messageId } = await readBody(request, body)
  // One that left a moment ago lies in no folder yet.
  const sent = dataOf(
    await person.db
      .from('postara_scheduled_sends')
      .select('payload')
      .eq('message_id', messageId)
      .maybeSingle(),
  )
  const html = readText(readObject(sent?.payload).body_html, '')
  if (html) return reply({ text: '', ...apartFromPictures(html) })
  return reply(
    await inMail(person, host, messageId, async (box, uid, structure) => ({
      ...((await keepFiles(box, messageId, structure)) && { hasMoreFiles: true }),
      ...(await readPage(box, uid, structure)),
    })),
  )
}

/** Of mails that were read long ago, some files are unknown here. Gives whether there were such. */
async function keepFiles({ db }: Box, id: string, structure: MessageStructureObject) {
  const attachments = filesOf(structure)
  const mails = db.from('postara_messages')
  const known = dataOf(await mails.select('attachments').eq('id', id).maybeSingle())
  if (!known || readList(known.attachments).length >= attachments.length) return false
  dataOf(await mails.update({ attachments }).eq('id', id).select('id'))
  return true
}
