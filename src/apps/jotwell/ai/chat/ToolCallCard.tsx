import { Check, FilePlus2, ListChecks, PenLine, X } from 'lucide-react'
import type { ActionItem } from '#apps/workstep/public.ts'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { MessagePart } from '#lib/assistant.ts'
import { readBoolean, readFilled, readList, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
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
  onAddTasks?: (items: readonly ActionItem[]) => Promise<boolean>
  /** Where tasks would go. */
  taskProject?: string
}

interface ToolCallCardProps {
  messageId?: string
  call: Extract<MessagePart, { type: 'tool_call' }>
  /** What was decided; nothing yet. */
  result?: unknown
  isWriting: boolean
  handlers?: ToolHandlers
}

/** How each proposal is called, before it is there and after. */
const kinds = {
  create_page: {
    icon: FilePlus2,
    name: 'Proposed page',
    writing: 'Writing a page…',
    agree: 'Create page',
    done: 'Page created',
  },
  change_text: {
    icon: PenLine,
    name: 'Proposed change',
    writing: 'Writing a change…',
    agree: 'Apply change',
    done: 'Changed',
  },
  add_tasks: {
    icon: ListChecks,
    name: 'Proposed tasks',
    writing: 'Listing tasks…',
    agree: 'Add tasks',
    done: 'Tasks added',
  },
}

const readItems = (value: unknown): ActionItem[] =>
  readList(value).flatMap((each) => {
    const { title, owner, due_hint } = readObject(each)
    const name = readFilled(title)
    return name ? [{ title: name, owner: readFilled(owner), dueHint: readFilled(due_hint) }] : []
  })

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
  const kind = Object.hasOwn(kinds, call.name) ? kinds[call.name as keyof typeof kinds] : undefined
  const isPage = call.name === 'create_page'
  const items = call.name === 'add_tasks' ? readItems(input.items) : undefined
  const settle = (what: string) =>
    messageId ? settleToolCall(messageId, call.toolUseId, what) : undefined

  const agree = async () => {
    const isDone = isPage
      ? await handlers.onCreatePage?.({
          title: text('title'),
          markdown: text('markdown'),
          isBelowOpenPage: readBoolean(input.below_open_page, false),
        })
      : items
        ? await handlers.onAddTasks?.(items)
        : handlers.onChangeText?.(text('original'), text('proposed'))
    if (isDone) await settle('done')
  }
  const canAgree = isPage
    ? handlers.onCreatePage
    : items
      ? items.length > 0 && handlers.onAddTasks
      : handlers.onChangeText
  if (!kind || (!isWriting && !call.input)) return null
  const Icon = kind.icon
  return (
    <section aria-label={kind.name} className="flex flex-col gap-2 rounded-lg border bg-card p-3">
      {isWriting ? (
        <ShimmerText className="text-sm">{kind.writing}</ShimmerText>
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
      ) : items ? (
        <>
          <p className="flex items-center gap-2 font-medium">
            <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            {plural(items.length, 'task')}
            {handlers.taskProject && ` for ${handlers.taskProject}`}
          </p>
          <ul className="max-h-48 list-disc overflow-y-auto pl-5">
            {items.map(({ title, owner, dueHint }) => (
              <li key={title}>
                {title}
                {(owner || dueHint) && (
                  <span className="text-muted-foreground text-xs">
                    {' '}
                    {[owner, dueHint].filter(Boolean).join(', ')}
                  </span>
                )}
              </li>
            ))}
          </ul>
        </>
      ) : (
        <InlineDiffPreview original={text('original')} proposed={text('proposed')} />
      )}
      {result !== undefined ? (
        <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
          {result === 'done' ? (
            <>
              <Check aria-hidden className="size-3.5 text-success" />
              {kind.done}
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
              {kind.agree}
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
