/*
 * Writes replies and internal notes for one ticket and sends them now or later. The text and its
 * kind live in the draft that the parent passes in; busy state, failure and shown suggestions live
 * here. Canned responses and suggestions are put into the textarea, where they can still be
 * changed. Sending and scheduling both ask about a colleague's newer answer first, then run
 * through one shared attempt that empties the draft on success and keeps it on failure. Macros run
 * on the ticket apart from the draft.
 */
import { ChevronDown, Clock, Lock, Send, Zap } from 'lucide-react'
import { useRef, useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { type StoppableCall, useAiCall } from '#core/ai/useAiCall.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { MentionArea } from '#core/talk/MentionArea.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { putAtCursor } from '#core/ui/putText.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useToastsAbove } from '#core/ui/useToastsAbove.ts'
import { askForName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readActions, textsIn } from '#lib/support/actions.ts'
import { fillTemplate } from '#lib/support/fillTemplate.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { useHelpdesk } from '../records/desk.ts'
import { type Message, useTicketMessages } from '../records/messages.ts'
import {
  runMacro,
  useCannedResponses,
  useHelpdeskMacros,
  useScheduledMessages,
} from '../records/replyTools.ts'
import type { Ticket, TicketChange } from '../records/tickets.ts'
import { CannedResponsePicker } from './CannedResponsePicker.tsx'
import { MacroPicker } from './MacroPicker.tsx'
import { ScheduleSendPicker } from './ScheduleSendPicker.tsx'
import type { KeptReply } from './useReplyDraft.ts'

interface ComposerProps {
  ticket: Ticket
  update: (change: TicketChange) => Promise<unknown>
  draft: KeptReply
}

/** Where only its name was seen: what a macro writes goes out in the name of whoever runs it. */
const askToWrite = (name: string, texts: readonly string[]) =>
  confirm({
    title: `Run “${name}”?`,
    description: <span className="whitespace-pre-line">{texts.join('\n\n')}</span>,
    confirmLabel: 'Run',
  })

/** Where an answer to the customer, or a note among colleagues, is written. The two look different at a glance. */
export function Composer({ ticket, update, draft }: ComposerProps) {
  const { messages, sendMessage } = useTicketMessages(ticket.id)
  const { responses, incrementUseCount } = useCannedResponses()
  const { macros } = useHelpdeskMacros()
  const { scheduleMessage } = useScheduledMessages(ticket.id)
  const { profile } = useAuth()
  const { userId } = useHelpdesk()
  const { currentWorkspace } = useWorkspace()
  // The draft belongs to the parent, so unmounting this component doesn't by itself drop the text.
  // Changes go back through write, setInternal and clear.
  const { id, text, isInternal, since, write, setInternal, clear } = draft
  const [failure, setFailure] = useState<string>()
  const [isSending, run] = useBusy()
  // Holds the outer box, not the textarea: replies and notes render different components, and
  // looking inside the box finds whichever one is there.
  const field = useRef<HTMLDivElement>(null)
  useToastsAbove(field)
  // Spaces and line breaks alone count as nothing written, which blocks sending and scheduling.
  const isEmpty = text.trim() === ''

  // Sends the ticket with its last ten messages, or all of them if there are fewer. Internal notes
  // are among them and keep their is_internal mark. The signal goes along so that a stopped call
  // can be aborted.
  const suggestions = useAiCall(async (_: undefined, signal) => {
    const answer = await callFunction(
      'assistra-ai-reply',
      {
        ticket,
        messages: messages.slice(-10).map(({ sender_type, sender_name, body, is_internal }) => ({
          sender_type,
          sender_name,
          body,
          is_internal,
        })),
      },
      signal,
    )
    // The call also says what the ticket is about.
    void refreshTables(['assistra_tickets'])
    // This becomes the result that the Suggestions panel lists.
    return answer.suggestions
  })
  const [areSuggestionsShown, setSuggestionsShown] = useState(false)

  /** Puts a text where somebody writes; the rest of their words stays. */
  const put = (words: string) =>
    // Once the list from which it was chosen has let go of the focus.
    setTimeout(() => {
      // Looked up when the timer fires, not when the text was chosen, so it is the textarea on the
      // page at that moment. If there is none, the text is dropped quietly.
      const area = field.current?.querySelector('textarea')
      if (area) putAtCursor(area, words)
    })
  const insert = (prepared: string) => {
    // These are the values a template can draw on. Ticket number 42 is passed as "#42"; an unknown
    // contact or agent name is passed as undefined.
    const filled = fillTemplate(prepared, {
      customer: ticket.contact?.name,
      ticket: `#${ticket.ticket_number}`,
      agent: profile?.display_name ?? undefined,
    })
    put(filled)
  }

  // The common path for sending and scheduling. An old failure is taken away first, then the work
  // runs, and errors end here as a message in the notice, so callers needn't catch them.
  const attempt = (work: () => Promise<unknown>) =>
    run(async () => {
      setFailure(undefined)
      try {
        await work()
        // Reached only if the work succeeded, so a failed try leaves the words in place. The text
        // handed over is the one from the render in which sending began, not what may have been
        // typed since.
        clear(text)
        setSuggestionsShown(false)
      } catch (error) {
        setFailure(toBackendError(error).message)
      }
    })

  /** Asks once for each answer that a colleague gave while this one was written. */
  const [seen, setSeen] = useState<string>()
  const mayAnswer = async () => {
    // Looks from the newest message back for a public answer that another agent wrote by hand
    // after this draft's start. Notes, automatic messages and the user's own answers don't count.
    const other = messages.findLast(
      (message) =>
        message.sender_type === 'agent' &&
        !message.is_internal &&
        !message.is_automatic &&
        message.sender_id !== userId &&
        message.created_at > since,
    )
    // A note can't contradict an answer to the customer, so it passes without a question, as does
    // an answer that was already asked about.
    if (isInternal || !other || other.id === seen) return true
    const agreed = await confirm({
      title: `${other.sender_name ?? 'A colleague'} has answered meanwhile`,
      description: <span className="line-clamp-6 whitespace-pre-line">{other.body}</span>,
      confirmLabel: 'Send mine, too',
      cancelLabel: 'Look at it again',
    })
    // Remembered whatever the choice was. Whoever went back to look can then send without being
    // asked again, while a still newer answer has another id and brings a new question.
    setSeen(other.id)
    return agreed
  }

  // The order matters: an empty text stops at once, a reply then needs a workspace name, and the
  // question about a colleague comes last. A refusal at any of these leaves the draft untouched.
  // Notes skip the name, since they stay among colleagues. The status comes from the menu beside
  // the button.
  const send = async (status?: string) => {
    if (isEmpty || !(isInternal || (await askForName(currentWorkspace)))) return
    if (!(await mayAnswer())) return
    attempt(async () => {
      // The message is sent under the draft's own id, the same one that scheduling passes on.
      await sendMessage({ id, ticket_id: ticket.id, body: text.trim(), is_internal: isInternal })
      // Comes after the message, so a ticket isn't marked resolved when its answer failed to go
      // out. A status the ticket already has is not written again: "pending" on a pending ticket
      // changes nothing more.
      if (status && status !== ticket.status) await update({ status })
    })
  }

  // Backs both keyboard commands: it sets the kind, then moves the focus.
  const focusOn = (note: boolean) => {
    setInternal(note)
    // Changing the kind swaps one textarea component for another. The timer lets React render
    // first; focusing at once could hit the one about to go away.
    setTimeout(() => field.current?.querySelector('textarea')?.focus())
  }
  useCommands([
    { id: 'ticket.reply', label: 'Reply', icon: Send, shortcut: 'r', run: () => focusOn(false) },
    {
      id: 'ticket.note',
      label: 'Write a note',
      icon: Lock,
      shortcut: 'i',
      run: () => focusOn(true),
    },
    ...macros.map((macro) => ({
      id: `macro.run.${macro.id}`,
      label: macro.name,
      group: 'Run Macro',
      icon: Zap,
      run: async () => {
        // In the command list a macro shows just its name, so the texts it would write are
        // collected and shown first. The picker under the text runs its macros without this
        // question.
        const texts = textsIn(readActions(macro.actions))
        // A macro that writes no text runs straight away; one that does needs a yes.
        const isShown = texts.length === 0 || (await askToWrite(macro.name, texts))
        if (isShown) await runMacro(macro, [ticket.id])
      },
    })),
  ])

  const verb = isInternal ? 'Add note' : 'Send'
  return (
    <div
      ref={field}
      className={cn('shrink-0 border-t px-3 py-2.5', isInternal && 'bg-warning-tint')}
    >
      {failure && (
        <Notice tone="destructive" title="This was not sent" className="mb-2">
          {failure}
        </Notice>
      )}
      {!isInternal && <MailStateNotice className="mb-2" />}
      {areSuggestionsShown && (
        <Suggestions
          call={suggestions}
          onChoose={(suggestion) => {
            // Put in as it is, without the filling-in that canned responses get.
            put(suggestion)
            setSuggestionsShown(false)
          }}
          onClose={() => {
            // Closing also stops a call that is still running, rather than just hiding it.
            suggestions.stop()
            setSuggestionsShown(false)
          }}
        />
      )}
      <div className="mb-2 flex min-w-0 items-center gap-3">
        <SegmentedControl
          label="What this is"
          value={isInternal ? 'note' : 'reply'}
          onValueChange={(kind) => setInternal(kind === 'note')}
          options={[
            { value: 'reply', label: 'Reply' },
            {
              value: 'note',
              label: (
                <>
                  <Lock aria-hidden /> Internal note
                </>
              ),
            },
          ]}
        />
        {!isInternal && <Recipient ticket={ticket} messages={messages} />}
      </div>
      {isInternal ? (
        <MentionArea
          label="Internal note"
          placeholder="Write to your colleagues, or ask one with @. The customer never sees this."
          side="top"
          value={text}
          onChange={write}
          onSubmit={() => send()}
          className="max-h-64 min-h-19"
        />
      ) : (
        <Textarea
          dir="auto"
          aria-label="Reply"
          placeholder={`Answer ${ticket.contact?.name ?? 'the customer'}…`}
          value={text}
          onChange={({ target }) => write(target.value)}
          onKeyDown={(event) => {
            // Ctrl or Cmd with Enter sends; Enter alone still begins a new line. The note's field
            // has its own onSubmit for this.
            if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) {
              event.preventDefault()
              send()
            }
          }}
        />
      )}
      <div className="mt-2 flex flex-wrap items-center justify-end gap-1">
        <span className="-ml-2 mr-auto flex flex-wrap items-center">
          <CannedResponsePicker
            responses={responses}
            onInsert={(content, id) => {
              // The text goes in at once. Counting the use runs beside it, and nobody waits for
              // it.
              insert(content)
              void incrementUseCount(id)
            }}
          />
          <MacroPicker macros={macros} onRunMacro={(macro) => runMacro(macro, [ticket.id])} />
          <AiButton
            variant="ghost"
            size="sm"
            call={suggestions}
            onClick={() => {
              // The panel opens before the call starts, so that it can show the call at work and
              // any error.
              setSuggestionsShown(true)
              suggestions.run(undefined)
            }}
          >
            Suggest
          </AiButton>
        </span>
        <ScheduleSendPicker
          disabled={isEmpty || isSending}
          onSchedule={async (moment) => {
            // A later answer can cross a colleague's just as well, so the same question comes
            // before scheduling.
            if (!(await mayAnswer())) return
            // Goes through the same attempt as sending, so the draft is emptied once the message
            // is scheduled. The moment is written in UTC: 09:00 chosen at UTC+2 is passed on as
            // 07:00Z.
            attempt(() =>
              scheduleMessage({
                id,
                ticket_id: ticket.id,
                body: text.trim(),
                is_internal: isInternal,
                scheduled_for: moment.toISOString(),
              }),
            )
          }}
        />
        <span className="flex">
          <Button
            busy={isSending}
            disabled={isEmpty}
            className={isInternal ? undefined : 'rounded-r-none'}
            onClick={() => send()}
          >
            {isInternal ? <Lock aria-hidden /> : <Send aria-hidden />}
            {verb}
          </Button>
          {!isInternal && (
            <DropdownMenu
              align="end"
              side="top"
              trigger={
                <Button
                  size="icon"
                  disabled={isEmpty || isSending}
                  aria-label="Send and …"
                  className="w-7 rounded-l-none border-white/30 border-l"
                >
                  <ChevronDown aria-hidden />
                </Button>
              }
            >
              <MenuItem icon={Clock} onClick={() => send('pending')}>
                Send and wait for the customer
              </MenuItem>
              <MenuItem icon={Send} onClick={() => send('resolved')}>
                Send and resolve
              </MenuItem>
            </DropdownMenu>
          )}
        </span>
      </div>
    </div>
  )
}

interface RecipientProps {
  ticket: Ticket
  messages: readonly Message[]
}

/** Where an answer goes: to the contact, also where somebody wrote from another address or in copy. */
function Recipient({ ticket, messages }: RecipientProps) {
  const email = ticket.contact?.email
  // Without an address for the contact there is no destination to name, so the line is left out.
  if (!email) return null
  // Only the latest customer message counts; an earlier one from another address brings no hint.
  const from = messages.findLast(({ sender_type }) => sender_type === 'customer')?.sender_email
  // Upper and lower case are ignored, so the same address in capitals isn't taken for another one.
  // If no customer has written yet, or that message has no address, the hint stays away.
  const isOther = from && from.toLowerCase() !== email.toLowerCase()
  return (
    <p className="min-w-0 truncate text-muted-foreground text-xs">
      To {email}
      {isOther && <span className="text-warning"> · the last mail came from {from}</span>}
    </p>
  )
}

interface SuggestionsProps {
  call: StoppableCall & { result?: string[] }
  onChoose: (suggestion: string) => void
  onClose: () => void
}

/** Answers that a model suggests. One that is chosen can be changed before it is sent. */
function Suggestions({ call, onChoose, onClose }: SuggestionsProps) {
  // The line about no suggestions waits until the call has ended without an error; until then the
  // heading or the AiNotice speaks for the call.
  return (
    <div className="mb-2 flex max-h-56 flex-col gap-1.5 overflow-y-auto rounded-lg border bg-card p-2">
      <p className="flex items-center justify-between text-muted-foreground text-xs">
        {call.isRunning ? 'Reading the conversation…' : 'Suggested answers'}
        <Button variant="ghost" size="sm" onClick={onClose}>
          Close
        </Button>
      </p>
      <AiNotice call={call} />
      {!call.isRunning && !call.error && !call.result?.length && (
        <p className="text-muted-foreground">No suggestions this time.</p>
      )}
      {call.result?.map((suggestion) => (
        <button
          key={suggestion}
          type="button"
          dir="auto"
          onClick={() => onChoose(suggestion)}
          className="whitespace-pre-wrap rounded-md border px-2.5 py-1.5 text-left transition-colors hover:bg-muted"
        >
          {suggestion}
        </button>
      ))}
    </div>
  )
}
