import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { checkParties } from '../legal/checkParties.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { mailNotice } from '../mail/mailNotice.ts'
import type { DueHandlers } from './handlers.ts'

/** Tells a client that something waits on the page of their matter, and nothing of what it says. */
async function tellClient(payload: unknown, host: FunctionHost): Promise<void> {
  const { link_id, message_id, sender_id } = readObject(payload)
  const db = asService(host)
  const link = dataOf(
    await db
      .from('juriva_client_links')
      .select('id, email, token, workspace_id')
      .match({ id: readText(link_id, ''), is_active: true })
      .maybeSingle(),
  )
  if (!link) return
  const firm = dataOf(await db.rpc('juriva_firm', { p_workspace_id: link.workspace_id }))
  await countLetter(host, {
    to: link.email,
    senderId: readText(sender_id, '') || null,
    workspaceId: link.workspace_id,
    about: `matter page ${link.id}`,
  })
  const heading = message_id ? `A message from ${firm}` : `Your matter at ${firm}`
  await host.sendMail(
    letter({
      to: link.email,
      from: firm,
      subject: heading,
      heading,
      paragraphs: [
        message_id
          ? 'It waits on your own page, where you can answer it.'
          : 'See on your own page how it stands and what comes next, and write to us.',
      ],
      button: { label: 'Open', link: `${requiredEnv(host, 'PAGE_URL')}/matter/${link.token}` },
      note: 'You will be asked for this address, and get a code by mail. Keep this message: its link stays yours.',
    }),
  )
}

export const jurivaHandlers: DueHandlers = {
  'juriva-conflicts': async (payload, host) => {
    await checkParties(host, readText(readObject(payload).workspace_id, ''))
  },
  'juriva-remind': async (_, host) => {
    dataOf(await asService(host).rpc('juriva_remind'))
  },
  'juriva-notice-mail': (payload, host) =>
    mailNotice(host, payload, {
      app: 'juriva',
      note: 'An admin chooses under Settings › Reminders whether these come by mail.',
    }),
  'juriva-tell-client': tellClient,
}
