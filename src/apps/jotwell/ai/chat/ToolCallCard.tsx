import { Check, FilePlus2, PenLine, X } from 'lucide-react'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { MessagePart } from '#lib/assistant.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'
import { InlineDiffPreview } from '../changes/InlineDiffPreview.tsx'
import { settleToolCall } from './conversations.ts'
import { ShimmerText } from './ShimmerText.tsx'

/** What proposals can set off once their reader agrees. Each says whether it was done. */
export interface ToolHandlers {
  onCreatePage?: (page: {
    title: string
    markdown: string
    isBelowOpenPage: boolean
  }) => Promise<boolean>
  onChangeText?: (original: string, proposed: string) => boolean
}

interface ToolCallCardProps {
  messageId?: string
  call: Extract<MessagePart, { type: 'tool_call' }>
  /** What was decided; nothing yet. */
  result?: unknown
  isWriting: boolean
  handlers?: ToolHandlers
}

/** A change that the assistant proposes. It happens when its reader agrees, and only then. */
export function ToolCallCard({
  messageId,
  call,
  result,
  isWriting,
  handlers = {},
}: ToolCallCardProps) {
  const input = readObject(call.input)
  const text = (name: string) => readText(input[name], '')
  const isPage = call.name === 'create_page'
  const Icon = isPage ? FilePlus2 : PenLine
  const settle = (what: string) =>
    messageId ? settleToolCall(messageId, call.toolUseId, what) : undefined

  const agree = async () => {
    const isDone = isPage
      ? await handlers.onCreatePage?.({
          title: text('title'),
          markdown: text('markdown'),
          isBelowOpenPage: readBoolean(input.below_open_page, false),
        })
      : handlers.onChangeText?.(text('original'), text('proposed'))
    if (isDone) await settle('done')
  }
  const canAgree = isPage ? handlers.onCreatePage : handlers.onChangeText
  const isUnknown = !isPage && call.name !== 'change_text'
  if (isUnknown || (!isWriting && !call.input)) return null
  return (
    <section
      aria-label={isPage ? 'Proposed page' : 'Proposed change'}
      className="flex flex-col gap-2 rounded-lg border bg-card p-3"
    >
      {isWriting ? (
        <ShimmerText className="text-sm">
          {isPage ? 'Writing a page…' : 'Writing a change…'}
        </ShimmerText>
      ) : isPage ? (
        <>
          <p className="flex items-center gap-2 font-medium">
            <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0 truncate">{text('title')}</span>
          </p>
          <AnswerText
            text={text('markdown')}
            className="max-h-48 overflow-y-auto rounded-md border bg-field px-2.5 py-1.5"
          />
        </>
      ) : (
        <InlineDiffPreview original={text('original')} proposed={text('proposed')} />
      )}
      {result !== undefined ? (
        <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
          {result === 'done' ? (
            <>
              <Check aria-hidden className="size-3.5 text-success" />
              {isPage ? 'Page created' : 'Changed'}
            </>
          ) : (
            <>
              <X aria-hidden className="size-3.5" /> Declined
            </>
          )}
        </p>
      ) : (
        !isWriting && (
          <div className="flex gap-2">
            <Button size="sm" disabled={!canAgree} onClick={agree}>
              {isPage ? 'Create page' : 'Apply change'}
            </Button>
            <Button size="sm" variant="ghost" onClick={() => settle('declined')}>
              Decline
            </Button>
          </div>
        )
      )}
    </section>
  )
}
