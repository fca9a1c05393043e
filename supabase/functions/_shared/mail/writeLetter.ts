import type { SendMailOptions } from 'nodemailer'
import parseAddresses from 'nodemailer/lib/addressparser'
import type { Database } from '#lib/database.generated.ts'
import { fillIn } from '#lib/fillIn.ts'
import { isObject, readList, readObject } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import { linkKey, type MarkedLetter } from './letterLinks.ts'
import { plainText, unescapeHtml } from './plainText.ts'

type Tables = Database['public']['Tables']

export type Mailing = Tables['mailings']['Row'] & { is_proven: boolean }
export type Letter = Pick<
  Tables['mail_letters']['Row'],
  'id' | 'mailing_id' | 'email' | 'fields' | 'answers' | 'mark' | 'attempts'
>

export interface LetterPlaces {
  /** The server's own sender: "Sharewick <equity@example.com>". */
  from: string
  /** Where its links lead back to, if people outside can get there. */
  links: string | undefined
  /** The mailbox that gets what can't be delivered. */
  returns: string | undefined
  /** The suite's own pages, for "{{suite_url}}". */
  suite: string | undefined
}

/** What a mailing says of each of its letters. */
type Pattern = Pick<
  Mailing,
  | 'app'
  | 'from_name'
  | 'from_email'
  | 'is_proven'
  | 'reply_to'
  | 'subject'
  | 'html'
  | 'plain'
  | 'footer'
  | 'pictures'
  | 'can_leave'
  | 'is_followed'
  | 'is_automatic'
>

/** One letter of a mailing, with its reader's own words and links. */
export function writeLetter(
  mailing: Pattern,
  letter: Omit<Letter, 'mailing_id' | 'attempts'>,
  places: LetterPlaces,
): SendMailOptions {
  const { links, returns, suite = '' } = places
  const own = parseAddresses(places.from, { flatten: true })[0]?.address ?? ''
  // Servers refuse, and readers distrust, a sender that nobody has proved to be theirs.
  const address = (mailing.is_proven && mailing.from_email) || own
  const replyTo = mailing.reply_to || (address === mailing.from_email ? null : mailing.from_email)
  // A test looks as the newsletter will, also to the filters of a provider, but waits for nobody.
  const leave =
    mailing.can_leave || mailing.app === 'heraldo-test' ? leavingLinks(letter, links, returns) : []
  const asks = mailing.app === 'heraldo-confirm'
  const leadsNowhere = (!links && asks) || (!suite && mailing.html.includes('{{suite_url}}'))
  if (leadsNowhere) {
    throw new Error('Its link leads nowhere: this server has no public address yet.')
  }
  // The reader's own page, where they choose what they get. In a text of colleagues its address could be sent on to
  // them, and they could bring back whoever left.
  const page = asks && { page_url: `${links}?leave=${linkKey(letter, 'leave')}` }
  const fields = { ...readObject(letter.fields), ...page, suite_url: suite }
  const mark = `${letter.id}.${letter.mark}@${own.split('@')[1] || 'localhost'}`
  const fill = (text: string) => fillIn(text, fields, (value) => value)

  const footer = footerOf(mailing.footer, leave[0])
  const html = endWith(fillIn(mailing.html, fields), footer)
  const plain = mailing.plain ? `${fill(mailing.plain)}\n\n${plainText(footer)}` : plainText(html)

  return {
    from: { name: mailing.from_name ?? '', address },
    to: { name: '', address: letter.email },
    // Answers may go to several, such as the author and a mailbox that counts them.
    replyTo: replyTo?.split(', ').map((to) => ({ name: '', address: to })),
    envelope: { from: returns ?? address, to: letter.email },
    subject: fill(mailing.subject).replace(/\s+/g, ' '),
    html: mailing.is_followed && links ? followed(html, letter, links) : html,
    text: plain,
    attachments: readList(mailing.pictures).filter(isObject),
    messageId: `<${mark}>`,
    inReplyTo: letter.answers ?? undefined,
    // Some servers write a message id of their own. An answer names these all the same.
    references: [...(letter.answers ? [letter.answers] : []), `<re.${mark}>`],
    headers: {
      // This comes back with what servers return.
      'X-Letter': `${letter.id}.${letter.mark}`,
      ...(mailing.is_automatic && { 'Auto-Submitted': 'auto-generated' }),
      ...(leave.length > 0 && {
        'List-Unsubscribe': { prepared: true, value: leave.map((link) => `<${link}>`).join(', ') },
      }),
      // The mail program's own button then leaves at one press.
      ...(links && leave.length > 0 && { 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' }),
    },
  }
}

function leavingLinks(
  letter: MarkedLetter,
  links: string | undefined,
  returns: string | undefined,
) {
  const key = linkKey(letter, 'leave')
  return [
    ...(links ? [`${links}?leave=${key}`] : []),
    ...(returns ? [`mailto:${returns}?subject=leave%20${key}`] : []),
  ]
}

function footerOf(sender: string | null, leave: string | undefined): string {
  const lines = [
    sender && escapeHtml(sender).replace(/\r?\n/g, '<br>'),
    leave && `<a href="${escapeHtml(leave)}" style="color:#6b7280">Unsubscribe</a>`,
  ].filter(Boolean)
  if (lines.length === 0) return ''
  return `<div style="padding:24px 16px;text-align:center;font-family:Arial,sans-serif;font-size:12px;line-height:18px;color:#6b7280">${lines.join('<br>')}</div>`
}

const endWith = (html: string, end: string) =>
  /<\/body>/i.test(html) ? html.replace(/<\/body>/i, () => `${end}</body>`) : html + end

/** Its web links lead through here, each to the one address that it was written with. */
function followed(html: string, letter: MarkedLetter, links: string): string {
  const counted = html.replace(
    /(<a\b[^<>]*?\shref=")(https?:\/\/[^"]+)"/gi,
    (_, start, written) => {
      const target = unescapeHtml(written)
      if (target.startsWith(links)) return `${start}${written}"`
      const key = linkKey(letter, 'click', target)
      return `${start}${escapeHtml(`${links}?click=${key}&to=${encodeURIComponent(target)}`)}"`
    },
  )
  const picture = `<img src="${links}?open=${linkKey(letter, 'open')}" alt="" width="1" height="1" style="display:block">`
  return endWith(counted, picture)
}
