import { noAnswer, readAnswer } from '#core/ai/readAnswer.ts'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { type BodyOf, callFunction, openFunction } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import type { MailThread } from './mail.ts'
import { threadQuery } from './threads.ts'

export type MailAiRequest = BodyOf<'postara-ai'>

/** A text that a model writes for a letter, shown while it grows. */
export function usePostaraAI(onText: (text: string) => void) {
  return useAiCall(async (asked: MailAiRequest, signal) => {
    onText(noAnswer.text)
    const answer = await readAnswer(await openFunction('postara-ai', asked, signal), ({ text }) =>
      onText(text),
    )
    return answer.text
  })
}

/** Into which a model can put a letter, by the names that it is told. */
export const letterLanguages = [
  'English',
  'German',
  'French',
  'Spanish',
  'Italian',
  'Portuguese',
  'Dutch',
  'Polish',
  'Arabic',
  'Chinese',
  'Japanese',
] as const

const longestBody = 2000

/** What a model is told of a thread: its last three mails, the oldest first. */
export const digestsOf = ({ messages = [], snippet }: MailThread) =>
  messages.length > 0
    ? messages.slice(-3).map(({ from_name, from_email, body_text, sent_at }) => ({
        from: from_name || from_email || 'unknown',
        body: (body_text ?? '').slice(0, longestBody),
        date: sent_at ?? '',
      }))
    : snippet
      ? [{ from: 'unknown', body: snippet.slice(0, longestBody), date: '' }]
      : []

/** The same of the thread that a letter answers. */
export async function digestsBefore({ replyToThreadId }: { replyToThreadId?: string }) {
  const thread =
    replyToThreadId && (await queryClient.ensureQueryData(threadQuery(replyToThreadId)))
  return thread ? digestsOf(thread) : []
}

/** Short answers to a thread, as a model suggests them. */
export async function askForReplies(
  accountId: string,
  thread: MailThread,
  signal: AbortSignal,
): Promise<string[]> {
  const threadMessages = digestsOf(thread)
  const answer = await callFunction(
    'postara-ai',
    { action: 'smart_replies', account_id: accountId, threadMessages },
    signal,
  )
  const { suggestions = [] } = answer as { suggestions?: string[] }
  return suggestions
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .slice(0, 5)
}
