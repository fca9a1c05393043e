import { Check, Copy, CornerDownLeft, GitBranch, type LucideIcon, Paperclip } from 'lucide-react'
import { memo, useCallback, useEffect, useRef, useState } from 'react'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { AiMark } from './AiMark.tsx'
import { AiMessageParts } from './AiMessageParts.tsx'
import { ShimmerText } from './ShimmerText.tsx'
import type { ToolHandlers } from './ToolCallCard.tsx'
import type { ChatMessage } from './useChat.ts'

interface AiChatMessageProps extends Omit<ChatMessage, 'messageId'> {
  /** Absent while a message is not stored. */
  messageId?: string
  onInsert?: (text: string) => void
  onBranch?: (messageId: string) => void
  toolHandlers?: ToolHandlers
}

/** True for a moment after something was done. */
function useJustDone(): [boolean, () => void] {
  const [isDone, setDone] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const done = useCallback(() => {
    clearTimeout(timer.current)
    setDone(true)
    timer.current = setTimeout(() => setDone(false), 1200)
  }, [])
  return [isDone, done]
}

export const AiChatMessage = memo(function AiChatMessage({ role, ...message }: AiChatMessageProps) {
  return role === 'user' ? <Question {...message} /> : <Answer {...message} />
})

type PartProps = Omit<AiChatMessageProps, 'role'>

const Question = ({ text, files = [] }: PartProps) => (
  <div className="flex max-w-[85%] flex-col gap-1 self-end rounded-lg bg-primary-fill px-3 py-2 text-white">
    <p className="whitespace-pre-wrap break-words">{text}</p>
    {files.map((name, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name.
      <span key={i} className="flex items-center gap-1 text-xs">
        <Paperclip aria-hidden className="size-3 shrink-0" />
        <span className="truncate">{name}</span>
      </span>
    ))}
  </div>
)

function Answer({
  messageId,
  text,
  parts = [],
  meta,
  isStreaming = false,
  onInsert,
  onBranch,
  toolHandlers,
}: PartProps) {
  const [isCopied, copied] = useJustDone()
  const [isInserted, inserted] = useJustDone()
  const copy = () =>
    navigator.clipboard.writeText(text).then(copied, () => {
      // The button stays as it is.
    })
  return (
    <article className="group flex min-w-0 flex-col gap-1.5">
      <header className="flex items-center gap-1.5 font-medium text-xs">
        <AiMark /> Jotwell AI
      </header>
      {parts.length > 0 ? (
        <AiMessageParts
          messageId={messageId}
          parts={parts}
          text={text}
          isStreaming={isStreaming}
          toolHandlers={toolHandlers}
        />
      ) : text ? (
        <AnswerText text={text} isStreaming={isStreaming} />
      ) : (
        isStreaming && <ShimmerText className="text-sm">Thinking…</ShimmerText>
      )}
      {!isStreaming && (
        <footer className="flex min-h-7 items-center gap-0.5">
          <span className="min-w-0 flex-1 truncate text-muted-foreground text-xs" title={meta}>
            {meta}
          </span>
          <span className="flex not-group-hover:out-of-sight transition-opacity">
            <Act icon={isCopied ? Check : Copy} label="Copy" onClick={copy} />
            {onInsert && (
              <Act
                icon={isInserted ? Check : CornerDownLeft}
                label="Insert below current block"
                onClick={() => {
                  onInsert(text)
                  inserted()
                }}
              />
            )}
            {onBranch && messageId && (
              <Act
                icon={GitBranch}
                label="Branch from here into a new thread"
                onClick={() => onBranch(messageId)}
              />
            )}
          </span>
        </footer>
      )}
    </article>
  )
}

const Act = (props: { icon: LucideIcon; label: string; onClick: () => unknown }) => (
  <IconButton {...props} size="icon-sm" className="text-muted-foreground" />
)
