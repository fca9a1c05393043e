import { queryClient } from '#core/data/queries.ts'
import { sanitizeEmailHtml } from '#core/mail/sanitizeEmailHtml.ts'
import { withPictures } from '#lib/mail/withPictures.ts'
import { escapeHtml } from '#lib/text.ts'
import type { MailMessage } from '../records/mail.ts'
import { pageQuery, threadQuery } from '../records/threads.ts'
import { type ComposeDraft, type ComposeMode, quoteOf } from './composeDraft.ts'

/** What stands below a letter that answers a mail or passes it on. */
export async function quoteUnder(mode: ComposeMode, mail: MailMessage): Promise<string> {
  // An answer quotes words, and those are mostly here.
  const isHere = mode !== 'forward' && mail.body_text !== null
  const page = isHere
    ? undefined
    : await queryClient.ensureQueryData(pageQuery(mail.id)).catch(() => undefined)
  const words = escapeHtml(page?.text || mail.body_text || '').replace(/\r?\n/g, '<br>')
  const cleaned = page?.html
    ? withPictures(sanitizeEmailHtml(page.html), page.pictures)
    : `<p>${words}</p>`
  return quoteOf(mode, mail, cleaned)
}

/** The same for a draft, which was kept without it. */
export async function quoteUnderDraft(draft: ComposeDraft): Promise<string> {
  const { mode, replyToThreadId, replyToMessageId } = draft
  if (mode === 'new' || !replyToThreadId) return ''
  const thread = await queryClient.ensureQueryData(threadQuery(replyToThreadId))
  const answered = thread?.messages?.find(({ id }) => id === replyToMessageId)
  return answered ? quoteUnder(mode, answered) : ''
}
