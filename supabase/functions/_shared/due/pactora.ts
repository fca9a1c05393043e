/*
 * Turns what the database gathered about contracts into letters, and does the other due work of
 * the same app. For a digest, one SQL call gives an entry per person, the workspace gives its name
 * and notation, and each entry becomes paragraphs and then a mail. The kind of the entry decides
 * whether figures come before the activities.
 */
import { type Notation, readNotation, writeDayAs, writeMoney } from '#lib/notation.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeListed } from '../files/removeListed.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { mailNotice } from '../mail/mailNotice.ts'
import type { DueHandlers } from './handlers.ts'

/** What happened to a workspace's contracts, for each person who may see them; nothing after a day without anything. */
async function mailDigests(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_workspace_id = readText(readObject(payload).workspace_id, '')
  // Nothing below checks who may see a contract: each entry is mailed as it stands, so the SQL
  // function has to leave out what its reader may not see.
  const digests = dataOf(await db.rpc('pactora_digests', { p_workspace_id }))
  if (digests.length === 0) return
  const workspace = dataOf(
    await db.from('workspaces').select('name, notation').eq('id', p_workspace_id).maybeSingle(),
  )
  const notation = readNotation(workspace?.notation)
  for (const { user_id, kind, digest } of digests) {
    const isWeekly = kind === 'weekly'
    // A weekly digest opens with the figures; a daily one has just the activities.
    const paragraphs = [
      ...(isWeekly ? writeFigures(digest, notation) : []),
      ...writeActivities(digest),
    ]
    const { data } = await db.auth.admin.getUserById(user_id)
    // Somebody without an address, or with nothing to read, is passed over and the loop goes on to
    // the next person.
    if (!data.user?.email || paragraphs.length === 0) continue
    const heading = isWeekly ? 'Your contracts last week' : 'Your contracts yesterday'
    const mail = letter({
      to: data.user.email,
      subject: `${heading} · ${workspace?.name ?? ''}`,
      heading,
      paragraphs,
      button: { label: 'Open', link: `${requiredEnv(host, 'PAGE_URL')}/pactora` },
      note: 'An admin chooses under Settings › Notifications who is sent this.',
    })
    // One mailbox that refuses must not keep the others from their mail.
    await host
      .sendMail(mail)
      .catch((error) => console.error('A digest of contracts could not be sent:', error))
  }
}

/**
 * One line for each kind of event. The titles may be fewer than the count: with a count of 12 and
 * 10 titles, the line ends in "and 2 more". An event named status_changed is written "Status
 * changed".
 */
const writeActivities = (digest: unknown): string[] =>
  readList(readObject(digest).happened).map((each) => {
    const { event, count, titles } = readObject(each)
    const named = readList(titles).map(String)
    const rest = readNumber(count, 0) - named.length
    const more = rest > 0 ? ` and ${rest} more` : ''
    return `${capitalize(String(event).replaceAll('_', ' '))}: ${named.join(', ')}${more}`
  })

/**
 * Gives the sentence with the totals, then the contracts that end soon, one to a paragraph.
 */
function writeFigures(digest: unknown, notation: Notation): string[] {
  const { figures, ending } = readObject(digest)
  const { count, active, active_value, currency, missing } = readObject(figures)
  // Without contracts there are no figures, so a week without activities either leaves no
  // paragraphs, and no letter is sent.
  if (!readNumber(count, 0)) return []
  const worth = writeMoney(readNumber(active_value, 0), readText(currency, 'USD'), notation)
  const without = readList(missing).join(', ')
  const ends = readList(ending).map((each) => {
    const { title, day } = readObject(each)
    return `${writeDayAs(readText(day, ''), notation.date_format)}: ${readText(title, '')}`
  })
  // What is missing from the sum is named in brackets, which fall away when the list is empty: "1
  // of 1 contracts are active, worth $1,200.00."
  return [
    `${active} of ${count} contracts are active, worth ${worth}${without && ` (without ${without})`}.`,
    ...(ends.length > 0 ? ['They end within 30 days:', ...ends] : []),
  ]
}

export const pactoraHandlers: DueHandlers = {
  'pactora-remove-files': removeListed,
  'pactora-notice-mail': (payload, host) =>
    mailNotice(host, payload, {
      app: 'pactora',
      note: 'An admin chooses under Settings › Notifications what people are written about.',
    }),
  'pactora-digest': mailDigests,
  'pactora-morning': async (payload, host) => {
    const { workspace_id, since } = readObject(payload)
    const p_workspace_id = readText(workspace_id, '')
    // When this is empty, the spread below adds nothing, and the SQL function is called without
    // that argument.
    const p_since = readText(since, '')
    dataOf(
      await asService(host).rpc('pactora_morning', {
        p_workspace_id,
        ...(p_since && { p_since }),
      }),
    )
  },
}
