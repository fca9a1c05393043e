import { escapeHtml } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { linkPlace } from './letterLinks.ts'
import { mailboxOf } from './mailbox.ts'

export const noMailServer =
  'No mail server is set up. Whoever runs this server names one in its settings.'

/** Who a mail comes from. */
export interface Author {
  name: string
  email: string
}

export async function authorOf(host: FunctionHost, userId: string): Promise<Author | undefined> {
  const profile = dataOf(
    await asService(host)
      .from('profiles')
      .select('display_name, email')
      .eq('user_id', userId)
      .maybeSingle(),
  )
  if (!profile?.email) return undefined
  return { name: profile.display_name || profile.email.split('@')[0]!, email: profile.email }
}

/** Typed text as a page: paragraphs, line breaks, and addresses that can be pressed. */
const pageOf = (text: string): string => {
  const page = escapeHtml(text)
    .replace(/https?:\/\/[^\s<]+[^\s<.,;:!?)]/g, (address) => `<a href="${address}">${address}</a>`)
    .replace(/\r?\n/g, '<br>')
  return `<div style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">${page}</div>`
}

interface Written {
  subject: string
  text: string
  /** No person wrote it for this reader, who can ask for no more. */
  isSeries?: boolean
}

/**
 * A mail in its author's name. Answers go to the author and, where there is one, to the mailbox that counts them.
 * Opens are counted where links can lead back here.
 */
export function writeMail(
  host: FunctionHost,
  author: Author,
  { subject, text, isSeries }: Written,
) {
  const mailbox = mailboxOf(host.env)
  const counts_opens = linkPlace(host) !== undefined
  return {
    from_name: author.name,
    from_email: author.email,
    reply_to: [author.email, mailbox?.address].filter(Boolean).join(', '),
    subject,
    html: pageOf(text),
    plain: text,
    is_followed: counts_opens,
    can_leave: isSeries === true,
    counts_opens,
    counts_replies: mailbox !== undefined,
  }
}
