import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { writeFigure } from '#core/ui/notation.ts'
import type { AnswerUsage, MessagePart } from '#lib/assistant.ts'
import { readList } from '#lib/read.ts'
import type { AiErrorInfo } from '../aiErrors.ts'
import { attachmentLabel, type ChatAttachment } from '../attachments/chatAttachments.ts'
import { type StoredMessage, threadMessages } from './conversations.ts'
import { type Exchange, useExchanges } from './exchanges.ts'

/** A message as it is shown. */
export interface ChatMessage {
  messageId: string
  role: 'user' | 'assistant'
  text: string
  parts?: readonly MessagePart[]
  /** The names of what was sent along. */
  files?: readonly string[]
  /** One short line below an answer. */
  meta?: string
  isStreaming?: boolean
}

function metaOf(usage: AnswerUsage | undefined, isStopped: boolean): string | undefined {
  const figures = usage && [
    usage.model,
    `${writeFigure(usage.inputTokens + usage.outputTokens)} tokens`,
    `$${usage.costUsd.toFixed(4)}`,
  ]
  const ending = isStopped ? 'Stopped' : usage?.isCut ? 'Cut off: ask it to go on' : ''
  return [ending, ...(figures ?? [])].filter(Boolean).join(' · ') || undefined
}

const messageOf = (row: StoredMessage): ChatMessage => ({
  messageId: row.id,
  role: row.role === 'user' ? 'user' : 'assistant',
  text: row.text,
  parts: readList(row.parts) as MessagePart[],
  files: readList(row.attachments).map((file) => attachmentLabel(file as ChatAttachment)),
  meta: metaOf((row.usage ?? undefined) as AnswerUsage | undefined, row.is_stopped),
})

const messagesOf = (exchange: Exchange): ChatMessage[] => {
  const { question, answer, isRunning, isStopped = false } = exchange
  const asked: ChatMessage = {
    messageId: exchange.questionId,
    role: 'user',
    text: question.text,
    files: question.attachments.map(attachmentLabel),
  }
  // Refused before the first word; the reason stands below.
  if (exchange.error && answer.parts.length === 0) return [asked]
  return [
    asked,
    {
      messageId: exchange.answerId,
      role: 'assistant',
      text: answer.text,
      parts: answer.parts,
      meta: isRunning ? undefined : metaOf(answer.usage, isStopped),
      isStreaming: isRunning,
    },
  ]
}

/** A chat as it stands: what is stored of it, and what is being said. */
export function useChat(threadId: string) {
  const stored = useQuery(threadMessages(threadId))
  const exchanges = useExchanges(threadId)
  const { messages, open } = useMemo(() => {
    const rows = new Map(stored.data?.map((row) => [row.id, row]))
    const open = exchanges.filter(({ answerId, isStopped }) => {
      const row = rows.get(answerId)
      // The server takes a lost connection for a wish to stop; here the question can be asked again.
      return !row || (row.is_stopped && !isStopped)
    })
    for (const { questionId, answerId } of open) {
      rows.delete(questionId)
      rows.delete(answerId)
    }
    return { messages: [...[...rows.values()].map(messageOf), ...open.flatMap(messagesOf)], open }
  }, [stored.data, exchanges])
  const last = exchanges.at(-1)
  // An answer that was written to its end after all needs no second try.
  const error: AiErrorInfo | undefined = last && open.includes(last) ? last.error : undefined
  return { messages, stored, isRunning: last?.isRunning ?? false, error }
}
