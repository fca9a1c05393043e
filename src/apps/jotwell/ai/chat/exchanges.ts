import { useSyncExternalStore } from 'react'
import { type Answer, noAnswer, readAnswer } from '#core/ai/readAnswer.ts'
import { openFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { flushPage } from '../../pages/liveDocument.ts'
import { type AiErrorInfo, classifyAiFailure } from '../aiErrors.ts'
import { type ChatAttachment, releaseAttachment } from '../attachments/chatAttachments.ts'
import { recordAiTelemetry } from './telemetry.ts'

/** What is asked, with all that goes along. */
export interface Question {
  workspaceId: string
  scope: 'page' | 'workspace'
  pageId?: string | null
  selection?: string
  text: string
  model?: string | null
  personaId?: string | null
  attachments: readonly ChatAttachment[]
}

/** A question and its answer, until the chat's stored messages hold both. */
export interface Exchange {
  questionId: string
  answerId: string
  question: Question
  answer: Answer
  isRunning: boolean
  /** Ended by its reader: what is written stays, and counts as the answer. */
  isStopped?: boolean
  error?: AiErrorInfo
}

/**
 * Answers go on while their reader is on another page, so they stand outside the screens, by the id of
 * their chat.
 */
const threads = new Map<string, readonly Exchange[]>()
const stops = new Map<string, AbortController>()
const listeners = new Set<() => void>()
const none: readonly Exchange[] = []

/** Unsent words by the id of their chat: they are there again when the chat is. */
export const drafts = new Map<string, { text: string; attachments: readonly ChatAttachment[] }>()

function set(threadId: string, exchanges: readonly Exchange[]) {
  threads.set(threadId, exchanges)
  for (const listener of listeners) listener()
}

const change = (threadId: string, answerId: string, changes: Partial<Exchange>) =>
  set(
    threadId,
    (threads.get(threadId) ?? none).map((exchange) =>
      exchange.answerId === answerId ? { ...exchange, ...changes } : exchange,
    ),
  )

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useExchanges = (threadId: string): readonly Exchange[] =>
  useSyncExternalStore(subscribe, () => threads.get(threadId) ?? none)

/** What was answered is not sent again: of its pictures only the names are needed. */
function sent(question: Question): Question {
  question.attachments.forEach(releaseAttachment)
  const attachments = question.attachments.map((file) =>
    file.kind === 'image' ? { ...file, base64: '' } : file,
  )
  return { ...question, attachments }
}

/**
 * Asks on in a chat. Another question waits until the answer is there, or was stopped. One that is asked
 * again keeps its ids: the server may have stored it with the beginning of its answer.
 */
export async function ask(
  threadId: string,
  question: Question,
  { questionId, answerId }: Pick<Exchange, 'questionId' | 'answerId'> = {
    questionId: crypto.randomUUID(),
    answerId: crypto.randomUUID(),
  },
): Promise<void> {
  if (stops.has(threadId)) return
  const begun = { questionId, answerId, question, answer: noAnswer, isRunning: true }
  // One that failed is asked again, or given up.
  const before = (threads.get(threadId) ?? none).filter(
    ({ error, isStopped }) => !error || isStopped,
  )
  set(threadId, [...before, begun])

  const stopping = new AbortController()
  stops.set(threadId, stopping)
  const start = performance.now()
  let firstMs: number | undefined
  try {
    // The assistant reads what is stored.
    if (question.pageId) await flushPage(question.pageId)
    const body = {
      ...question,
      conversationId: threadId,
      questionId,
      answerId,
      attachments: question.attachments.map(({ id: _, ...file }) => file),
    }
    const response = await openFunction('jotwell-ai-chat', body, stopping.signal)
    const answer = await readAnswer(response, (next) => {
      if (next.text) firstMs ??= Math.round(performance.now() - start)
      change(threadId, answerId, { answer: next })
    })
    if (answer.usage) {
      const { model, outputTokens } = answer.usage
      const totalMs = Math.round(performance.now() - start)
      recordAiTelemetry({ model, firstMs, totalMs, outputTokens })
    }
    change(threadId, answerId, { isRunning: false, question: sent(question) })
  } catch (thrown) {
    const error = await classifyAiFailure(thrown)
    const isStopped = stopping.signal.aborted
    change(threadId, answerId, { isRunning: false, isStopped, error })
    // The server notes how far a stopped answer came once it has heard of it.
    if (isStopped) await new Promise((done) => setTimeout(done, 1000))
  } finally {
    if (stops.get(threadId) === stopping) stops.delete(threadId)
  }
  void refreshTables(['ai_conversations', 'ai_messages'])
}

export function forgetExchanges(): void {
  for (const threadId of stops.keys()) stop(threadId)
  threads.clear()
  drafts.clear()
}

/** Ends an answer where it is. What is written stays. */
export function stop(threadId: string): void {
  stops.get(threadId)?.abort()
  stops.delete(threadId)
}

/** Sends the question again that had no answer. */
export function retry(threadId: string): void {
  const failed = (threads.get(threadId) ?? none).find(({ error, isStopped }) => error && !isStopped)
  if (failed) void ask(threadId, failed.question, failed)
}
