import { queryClient } from '#core/data/queries.ts'
import { sanitizeEmailHtml } from '#core/mail/sanitizeEmailHtml.ts'
import { textOfHtml } from '../compose/composeDraft.ts'
import type { MailMessage, MailThread } from '../records/mail.ts'
import { pageQuery } from '../records/threads.ts'

/** Of a longer mail, only the beginning is kept here. */
const keptBytes = 60_000

/** So many bytes are no files; those are a third longer on their way. */
const writtenBytes = ({ size_bytes, attachments }: MailMessage) =>
  attachments.reduce((left, file) => left - file.size_bytes / 0.73, size_bytes ?? 0)

/** A thread with all its words: those of old and of very long mails lie at the provider alone. */
export async function wholeThread(thread: MailThread): Promise<MailThread> {
  const messages: MailMessage[] = []
  for (const mail of thread.messages ?? []) {
    if (mail.body_text !== null && writtenBytes(mail) < keptBytes) {
      messages.push(mail)
      continue
    }
    const { text, html } = await queryClient.ensureQueryData(pageQuery(mail.id))
    messages.push({ ...mail, body_text: text || textOfHtml(sanitizeEmailHtml(html)) })
  }
  return { ...thread, messages }
}
