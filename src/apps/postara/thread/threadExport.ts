import { format } from 'date-fns'
import { writeAddress } from '#lib/mail/addresses.ts'
import { escapeHtml } from '#lib/text.ts'
import type { MailThread } from '../records/mail.ts'

const stamp = (time: string | null) => (time ? format(new Date(time), 'PPpp') : 'Draft')
const line = '─'.repeat(60)

/** A thread as plain text. */
export function threadToText({
  subject,
  last_message_at,
  participant_emails,
  messages = [],
}: MailThread): string {
  const mails = messages.flatMap((mail) => [
    `From: ${writeAddress({ email: mail.from_email, name: mail.from_name ?? '' })}`,
    `To: ${mail.to.map(writeAddress).join(', ')}`,
    ...(mail.cc.length > 0 ? [`Cc: ${mail.cc.map(writeAddress).join(', ')}`] : []),
    `Date: ${stamp(mail.sent_at)}`,
    '',
    mail.body_text || '(no content)',
    ...(mail.attachments.length > 0
      ? ['', `Attachments: ${mail.attachments.map(({ filename }) => filename).join(', ')}`]
      : []),
    '',
    line,
    '',
  ])
  return [
    `Subject: ${subject || '(no subject)'}`,
    `Date: ${stamp(last_message_at)}`,
    `Participants: ${participant_emails.join(', ')}`,
    line,
    '',
    ...mails,
  ].join('\n')
}

/** A thread as a page, to be kept or printed. */
export function threadToHtml({
  subject,
  last_message_at,
  participant_emails,
  messages = [],
}: MailThread): string {
  const mails = messages.map((mail) => {
    const name = mail.from_name ? `<strong>${escapeHtml(mail.from_name)}</strong> ` : ''
    const files = mail.attachments.map(({ filename }) => filename).join(', ')
    return `<div style="border-bottom:1px solid #e5e7eb;padding:16px 0">
<div>${name}&lt;${escapeHtml(mail.from_email)}&gt;</div>
<div class="meta">To: ${escapeHtml(mail.to.map(({ email }) => email).join(', '))}<br>${stamp(mail.sent_at)}</div>
<div style="white-space:pre-wrap">${escapeHtml(mail.body_text ?? '')}</div>
${files ? `<div class="meta">📎 ${escapeHtml(files)}</div>` : ''}</div>`
  })
  return `<!doctype html><html><head><meta charset="utf-8"><title>${escapeHtml(subject || 'Thread')}</title><style>
body{font-family:system-ui,sans-serif;max-width:700px;margin:40px auto;padding:0 20px}h1{font-size:20px}.meta{color:#6b7280;font-size:13px;margin-bottom:16px}
@media print{body{margin:0}}
</style></head><body><h1>${escapeHtml(subject || '(no subject)')}</h1>
<div class="meta">${escapeHtml(participant_emails.join(', '))} · ${stamp(last_message_at)}</div>
${mails.join('\n')}</body></html>`
}

/** Its subject as the name of a file. One in another alphabet has no such letters. */
export const exportName = (subject: string): string =>
  (subject || 'thread').replace(/[^A-Za-z0-9 ]/g, '').slice(0, 50)
