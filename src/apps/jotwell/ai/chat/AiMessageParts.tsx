import { AnswerText } from '#core/ai/AnswerText.tsx'
import { type MessagePart, textOf } from '#lib/assistant.ts'
import { ToolCallCard, type ToolHandlers } from './ToolCallCard.tsx'

interface AiMessagePartsProps {
  messageId?: string
  parts: readonly MessagePart[]
  text: string
  isStreaming: boolean
  toolHandlers?: ToolHandlers
}

/** An answer in its order, each tool call with what became of it. */
export function AiMessageParts({
  messageId,
  parts,
  text,
  isStreaming,
  toolHandlers,
}: AiMessagePartsProps) {
  const results = new Map(
    parts.flatMap((part) => (part.type === 'tool_result' ? [[part.toolUseId, part.result]] : [])),
  )
  // Text that never became a part is shown all the same; in parts it may stand around a tool call.
  const isElsewhere =
    text !== '' &&
    textOf(parts) !== text &&
    !parts.some((part) => part.type === 'text' && part.text === text)
  return (
    <>
      {parts.map((part, i) => {
        if (part.type === 'tool_result') return null
        if (part.type === 'tool_call') {
          return (
            <ToolCallCard
              key={part.toolUseId}
              messageId={messageId}
              call={part}
              result={results.get(part.toolUseId)}
              isWriting={isStreaming && part.input === undefined}
              handlers={toolHandlers}
            />
          )
        }
        return (
          <AnswerText
            // biome-ignore lint/suspicious/noArrayIndexKey: parts are only added at the end.
            key={i}
            text={part.text}
            isStreaming={isStreaming && i === parts.length - 1}
          />
        )
      })}
      {isElsewhere && <AnswerText text={text} isStreaming={isStreaming} />}
    </>
  )
}
