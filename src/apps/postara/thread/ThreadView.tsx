/*
 * Shows one conversation with its commands, messages and ways to answer. ThreadView finds the
 * thread, from the query or from the sample mailbox, and OpenThread draws it and keeps what is
 * unfolded, what was seen and what text is to be inserted. Smart replies and quoted selections
 * both feed that inserted text into the quick reply box, while the larger buttons open the
 * composer. Changes to the thread itself go through the commands passed in from outside, among
 * them marking it read after a short stay.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Archive,
  ArrowLeft,
  BellOff,
  BellRing,
  Flag,
  Forward,
  MailOpen,
  MoreHorizontal,
  Reply,
  ReplyAll,
  Star,
  Trash2,
} from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { writeAddress } from '#lib/mail/addresses.ts'
import { answerDraft } from '../compose/composeDraft.ts'
import { useCompose } from '../compose/useCompose.ts'
import { demoThread } from '../demo/demoThreads.ts'
import { followUpOf } from '../inbox/followUps.ts'
import { LabelMenu } from '../inbox/LabelMenu.tsx'
import { SnoozeMenu } from '../inbox/SnoozeMenu.tsx'
import { ThreadRowMenu } from '../inbox/ThreadRowMenu.tsx'
import type { ThreadCommands } from '../inbox/useThreadCommands.ts'
import { wholeTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useThreadLabels } from '../records/labels.ts'
import type { MailThread } from '../records/mail.ts'
import { threadQuery } from '../records/threads.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { MessageView } from './MessageView.tsx'
import { ParticipantsPopover } from './ParticipantsPopover.tsx'
import { QuickReplyBox } from './QuickReplyBox.tsx'
import { QuoteSelectionBubble } from './QuoteSelectionBubble.tsx'
import { SmartReplyChips } from './SmartReplyChips.tsx'
import { ThreadDigestPanel } from './ThreadDigestPanel.tsx'
import { ThreadExportMenu } from './ThreadExportMenu.tsx'
import { ThreadHandoff } from './ThreadHandoff.tsx'

interface ThreadViewProps {
  threadId: string
  /**
   * Shared with the row menu, so toolbar and menu act through the same functions.
   */
  commands: ThreadCommands
  /**
   * Called by the back button, and after marking the thread unread.
   */
  onClose: () => void
  /** The list isn't beside it. */
  isAlone: boolean
}

/** An open conversation. */
export function ThreadView({ threadId, commands, onClose, isAlone }: ThreadViewProps) {
  const { t } = useMailLocale()
  const { demoMode } = useMailAccounts()
  const stored = useQuery({ ...threadQuery(threadId), enabled: !demoMode })
  // Looked up on each render; only the sample mailbox uses it.
  const demo = demoMode ? demoThread(threadId) : undefined
  // Gives the sample thread the shape of a query, so QueryView handles both. A missing thread
  // becomes null, not undefined: null reads as loaded but gone and shows the text for that.
  const query = demoMode ? { data: demo ?? null, error: null, refetch: () => {} } : stored
  return (
    <section aria-label={t('thread.label')} className="flex min-h-0 min-w-0 flex-1 flex-col">
      <QueryView
        query={query}
        failure={t('thread.failed')}
        loading={<ListSkeleton items={4} className="p-6" />}
      >
        {(thread) =>
          thread ? (
            <OpenThread thread={thread} commands={commands} onClose={onClose} isAlone={isAlone} />
          ) : (
            <p className="m-auto text-muted-foreground">{t('thread.gone')}</p>
          )
        }
      </QueryView>
    </section>
  )
}

function OpenThread({
  thread,
  commands,
  onClose,
  isAlone,
}: Omit<ThreadViewProps, 'threadId'> & { thread: MailThread }) {
  const { t, locale } = useMailLocale()
  const { accountId, ownAddresses, demoMode } = useMailAccounts()
  const { openCompose, answerAtOnce } = useCompose()
  const applied = useThreadLabels(accountId, thread.id)
  // Asides are kept apart from the messages: they don't count as the last mail and stay hidden
  // until the button below them is pressed.
  const { messages = [], asides = [] } = thread
  const [areAsidesShown, setAsidesShown] = useState(false)
  const last = messages.at(-1)
  const { defaultReply } = useMailPreferences().preferences
  // Built with the preferred reply mode only to learn who would be addressed. The same mode is
  // used when the quick reply is sent or expanded, so the recipients shown follow the same
  // preference.
  const answer = answerDraft(defaultReply, thread, ownAddresses)
  const to = [...answer.to, ...answer.cc].map(writeAddress).join(', ')
  // Quick answering needs a last message and at least one recipient, and a mail with a leave_link
  // rules it out. An automatic mail rules it out too, unless it was sent from here. The reply
  // buttons in the footer don't depend on this and need only a last message.
  const isAnswerable =
    last !== undefined && to !== '' && (last.is_sent || !last.is_automatic) && !last.leave_link
  // Marks the area in which selected text can be quoted. It covers the messages and asides, but
  // not the digest or the footer.
  const mails = useRef<HTMLDivElement>(null)
  // The text is wrapped in a new object for each insertion, so choosing the same answer twice
  // still gives the reply box a changed prop. A plain string would look the same the second time.
  const [inserted, setInserted] = useState<{ text: string }>()
  // The commands take lists of threads, and here the list holds just this one.
  const all = [thread]
  const { act, note } = commands

  // What was on screen for a moment is read; a mail that comes while it is open is on screen, too.
  const seen = useRef(0)
  useEffect(() => {
    // With last_seq 12 already seen, the thread isn't marked again, even if it turns unread
    // without a new mail. Number 13 passes the test and starts a new wait.
    if (thread.is_read || demoMode || seen.current >= thread.last_seq) return
    const timer = setTimeout(() => {
      // Set before the command is sent, so a render that happens while it is under way doesn't
      // send it twice.
      seen.current = thread.last_seq
      void act([thread], 'mark_read')
    }, 800)
    // Leaving within 800 ms cancels the command and the thread stays unread. A change of the
    // thread restarts the wait.
    return () => clearTimeout(timer)
  }, [thread, demoMode, act])

  // Ids of messages and asides unfolded by hand. Messages that are open for another reason aren't
  // listed here.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  // The last message is open whatever its state, and so is an unread one. In a thread of five read
  // mails only the one at index 4 starts open; the others need their id in the set.
  const isOpen = (id: string, at: number) =>
    opened.has(id) || at === messages.length - 1 || !messages[at]!.is_read
  // Works on a copy, because React ignores a state that is still the same set. delete returns
  // false if the id wasn't there, and only then is it added, so one call either folds or unfolds.
  const toggle = (id: string) => {
    const next = new Set(opened)
    if (!next.delete(id)) next.add(id)
    setOpened(next)
  }
  // The last message gets no onToggle, in keeping with isOpen, which never lets it fold. The
  // digest appears from three messages on. Asides follow the set of opened ids alone, so they
  // start folded even if unread. Marking unread closes the view once the command has resolved.
  return (
    <>
      <header className="grid gap-2 border-b px-4 py-2.5">
        <div className="flex flex-wrap items-center gap-0.5">
          {isAlone && (
            <IconButton
              variant="ghost"
              icon={ArrowLeft}
              label={t('common.back')}
              onClick={onClose}
            />
          )}
          <IconButton
            variant="ghost"
            icon={Archive}
            label={t('threadMenu.archive')}
            onClick={() => commands.archive(all)}
          />
          <IconButton
            variant="ghost"
            icon={Trash2}
            label={t('threadMenu.trash')}
            onClick={() => commands.trash(all)}
          />
          <IconButton
            variant="ghost"
            icon={MailOpen}
            label={t('threadMenu.markUnread')}
            onClick={() => act(all, 'mark_unread').then(onClose)}
          />
          <IconButton
            variant="ghost"
            icon={Star}
            label={t(thread.is_starred ? 'threadMenu.unstar' : 'threadMenu.star')}
            onClick={() => commands.star(all)}
            className={thread.is_starred ? 'text-warning [&_svg]:fill-current' : undefined}
          />
          <SnoozeMenu onSnooze={(time) => commands.snooze(all, time)} />
          <FollowUpMenu
            thread={thread}
            onSetReminder={(remind_days) => note(all, { remind_days })}
          />
          <LabelMenu threadIds={[thread.id]} applied={applied} />
          <PriorityMenu
            priority={thread.priority}
            onChange={async (priority) => {
              // note tells by its result whether the change was stored; without that there is no
              // success message.
              if (!(await note(all, { priority }))) return
              toast.success(
                priority
                  ? t('priority.set', { label: t(`priority.${priority}`) })
                  : t('priority.cleared'),
              )
            }}
          />
          <ThreadExportMenu thread={thread} />
          <DropdownMenu
            trigger={<IconButton variant="ghost" icon={MoreHorizontal} label={t('common.more')} />}
            align="end"
          >
            <ThreadRowMenu thread={thread} commands={commands} />
          </DropdownMenu>
          <span className="ms-auto">
            <ParticipantsPopover thread={thread} />
          </span>
        </div>
        <h1 className="break-words font-semibold text-lg leading-snug">
          {thread.subject || t('list.noSubject')}
        </h1>
        {thread.snooze_until && (
          <p className="text-muted-foreground text-xs">
            {t('thread.snoozedUntil', { time: wholeTime(thread.snooze_until, locale) })}
          </p>
        )}
        <ThreadHandoff thread={thread} />
      </header>
      <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] content-start gap-3 overflow-y-auto px-4 py-4">
        {messages.length > 2 && <ThreadDigestPanel messages={messages} />}
        <div ref={mails} className="relative grid grid-cols-[minmax(0,1fr)] gap-3">
          {messages.map((message, at) => (
            <MessageView
              key={message.id}
              message={message}
              subject={thread.subject}
              isOpen={isOpen(message.id, at)}
              onToggle={at === messages.length - 1 ? undefined : () => toggle(message.id)}
              onAnswer={(mode, text) => openCompose(mode, thread, { message, text })}
            />
          ))}
          {asides.length > 0 && (
            <Button
              variant="ghost"
              size="sm"
              className="w-fit"
              aria-expanded={areAsidesShown}
              onClick={() => setAsidesShown(!areAsidesShown)}
            >
              <Trash2 aria-hidden />
              {t(areAsidesShown ? 'thread.hideAsides' : 'thread.showAsides', {
                count: asides.length,
              })}
            </Button>
          )}
          {areAsidesShown &&
            asides.map((message) => (
              <MessageView
                key={message.id}
                message={message}
                subject={thread.subject}
                isOpen={opened.has(message.id)}
                onToggle={() => toggle(message.id)}
                onAnswer={(mode, text) => openCompose(mode, thread, { message, text })}
              />
            ))}
          {isAnswerable && (
            <QuoteSelectionBubble
              containerRef={mails}
              onQuoteReply={(text) => setInserted({ text })}
            />
          )}
        </div>
        {last && (
          <footer className="grid gap-3">
            {isAnswerable && (
              <>
                <SmartReplyChips thread={thread} onSelect={(text) => setInserted({ text })} />
                <QuickReplyBox
                  threadId={thread.id}
                  recipient={to}
                  initialBody={inserted}
                  onSend={(text) => answerAtOnce(defaultReply, thread, text)}
                  onExpand={(text) => openCompose(defaultReply, thread, { text })}
                />
              </>
            )}
            <div className="flex flex-wrap gap-2">
              <Button variant="outline" onClick={() => openCompose('reply', thread)}>
                <Reply aria-hidden />
                {t('threadMenu.reply')}
              </Button>
              <Button variant="outline" onClick={() => openCompose('reply_all', thread)}>
                <ReplyAll aria-hidden />
                {t('threadMenu.replyAll')}
              </Button>
              <Button variant="outline" onClick={() => openCompose('forward', thread)}>
                <Forward aria-hidden />
                {t('threadMenu.forward')}
              </Button>
            </div>
          </footer>
        )}
      </div>
    </>
  )
}

/**
 * Days offered in the reminder menu, in this order. A reminder of another length still counts as
 * active, but no choice appears selected.
 */
const reminderDays = [1, 3, 7, 14]

/** Reminds of a thread in which nobody has answered by then. */
function FollowUpMenu({
  thread,
  onSetReminder,
}: {
  thread: MailThread
  /**
   * Receives the number of days, or 0 to remove the reminder.
   */
  onSetReminder: (days: number) => void
}) {
  const { t } = useMailLocale()
  // Null and 0 both count as no reminder: the icon stays plain and the entry for removing it is
  // left out.
  const active = thread.remind_days
  // Absent when followUpOf finds nothing to wait for, in which case the button keeps its general
  // label even if a reminder is set.
  const left = followUpOf(thread)?.timeLeft
  const label = left ? t('followup.activeTrigger', { left }) : t('followup.trigger')
  // The menu works with strings, so days are turned into text for it and back into numbers on
  // choice. An unset reminder becomes '', which matches none of the options.
  return (
    <DropdownMenu
      trigger={
        <IconButton
          variant="ghost"
          icon={BellRing}
          label={label}
          className={active ? 'text-primary' : undefined}
        />
      }
    >
      <MenuChoice
        label={t('followup.heading')}
        value={String(active ?? '')}
        onValueChange={(days) => onSetReminder(Number(days))}
        options={reminderDays.map((days) => ({
          value: String(days),
          label: t(days === 1 ? 'followup.day' : 'followup.days', { days }),
        }))}
      />
      {active && (
        <>
          <MenuSeparator />
          <MenuItem icon={BellOff} destructive onClick={() => onSetReminder(0)}>
            {t('followup.remove')}
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  )
}

/**
 * Source of both the type and the order in the menu. Each value also needs a text under
 * `priority.`, for the option and for the toast.
 */
const priorities = ['urgent', 'important', 'normal', 'low'] as const

function PriorityMenu({
  priority,
  onChange,
}: {
  /**
   * A plain string as stored, so it may hold a value outside the list; then the flag is coloured
   * but no option is selected.
   */
  priority: string | null
  /**
   * Null clears the priority, and the caller words its toast accordingly.
   */
  onChange: (priority: (typeof priorities)[number] | null) => void
}) {
  const { t } = useMailLocale()
  // The cast lets '' stand for no priority, since the menu's value is typed by its options and ''
  // equals none of them. Clearing is a separate entry, shown only while a priority is set.
  return (
    <DropdownMenu
      trigger={
        <IconButton
          variant="ghost"
          icon={Flag}
          label={t('priority.menu')}
          className={priority ? 'text-primary' : undefined}
        />
      }
    >
      <MenuChoice
        label={t('priority.menu')}
        value={(priority ?? '') as (typeof priorities)[number]}
        onValueChange={onChange}
        options={priorities.map((value) => ({ value, label: t(`priority.${value}`) }))}
      />
      {priority && (
        <>
          <MenuSeparator />
          <MenuItem onClick={() => onChange(null)}>{t('priority.clear')}</MenuItem>
        </>
      )}
    </DropdownMenu>
  )
}
