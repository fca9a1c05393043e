import PostalMime, { type Email } from 'postal-mime'
import { storable } from './storable.ts'
import { bounceOf } from './whatBecame.ts'

/** What a returned message says about a letter. It counts only with the letter's own mark. */
export interface ReturnedMail {
  id: string
  mark: string
  /** "arrived" is one that we wrote to ourselves, and "noticed" only says how far it is: late, or read. */
  event: 'bounced' | 'complained' | 'replied' | 'arrived' | 'noticed'
  at: string
  bounce?: 'hard' | 'soft'
  error?: string
}

const marked = /([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})\.([0-9a-f]{32})/
const leaving = /\bleave\s+([0-9a-f-]{36}\.[\w-]{22})/i

/** Reads a message that came back: a notice of non-delivery, a complaint, an answer, or a wish to leave. */
export async function readReturnedMail(
  source: Uint8Array,
): Promise<ReturnedMail | { leave: string } | undefined> {
  const mail = await PostalMime.parse(source, {
    // What was returned is looked at as it is, and not as part of what was written.
    forceRfc822Attachments: true,
    attachmentEncoding: 'utf8',
  })
  const leave = leaving.exec(mail.subject ?? '')?.[1]
  if (leave) return { leave }

  const header = (name: string) => mail.headers.find(({ key }) => key === name)?.value ?? ''
  const at = new Date().toISOString()
  const report = /report-type="?([\w-]+)/i.exec(header('content-type'))?.[1]?.toLowerCase()
  const parts = mail.attachments.map(({ content }) => String(content)).join('\n')
  const returned = marked.exec(parts) ?? marked.exec(mail.text ?? '')
  const isFromServer = /^(mailer-daemon|postmaster)@/i.test(addressOf(mail))

  if (report === 'feedback-report') {
    return returned ? { ...letterOf(returned), event: 'complained', at } : undefined
  }
  if (report === 'delivery-status' || (isFromServer && returned)) {
    if (!returned) return undefined
    // One that is only late may still arrive.
    if (/^action:\s*(delayed|delivered|relayed|expanded)/im.test(parts)) {
      return { ...letterOf(returned), event: 'noticed', at }
    }
    const status = /^status:\s*([\d.]+)/im.exec(parts)?.[1] ?? ''
    // Anyone can write such a notice, so no part of the pattern can take what its neighbour could.
    const reason = /^diagnostic-code:(.*(?:\r?\n[ \t].*)*)/im.exec(parts)?.[1]
    const said = (text = '') => text.replace(/\s+/g, ' ').trim()
    // Below a line, some servers copy the letter with its mark, which is nobody's to read.
    const words = mail.text?.split(/^-{3}/m)[0]
    const error = storable(said(reason).replace(/^smtp;\s*/i, '') || said(words), 500)
    return {
      ...letterOf(returned),
      event: 'bounced',
      at,
      bounce: bounceOf(`${status} ${error}`),
      error,
    }
  }

  const answered = marked.exec(`${mail.inReplyTo} ${mail.references}`)
  const own = marked.exec(header('x-letter'))
  // Each letter names itself among what it refers to.
  if (answered && report === 'disposition-notification') {
    return { ...letterOf(answered), event: 'noticed', at }
  }
  if (!answered || answered[0] === own?.[0])
    return own ? { ...letterOf(own), event: 'arrived', at } : undefined
  return { ...letterOf(answered), event: 'replied', at }
}

const letterOf = ([, id = '', mark = '']: RegExpExecArray) => ({ id, mark })

const addressOf = ({ from }: Email) => storable(from?.address)
