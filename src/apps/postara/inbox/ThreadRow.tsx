/*
 * Draws one thread of the mail list and connects it to everything a user can do with it there. The
 * row element is built first and then wrapped: the context menu takes it as its target and the
 * swipe layer goes around that, while the hover preview wraps only the button inside. Opening and
 * ticking are reported to the caller, whereas swipes and the menu go through the shared thread
 * commands.
 */
import { AlarmClock, ChevronsUp, CircleAlert, Paperclip, Pin, Star } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { ContextMenu } from '#core/ui/Menu.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { displayNameOf } from '../parts/people.ts'
import { listTime, wholeTime } from '../parts/times.ts'
import type { MailThread } from '../records/mail.ts'
import { usePrivacy } from '../settings/privacy.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { followUpOf } from './followUps.ts'
import { SwipeRow } from './SwipeRow.tsx'
import { ThreadPreview } from './ThreadPreview.tsx'
import { ThreadRowMenu } from './ThreadRowMenu.tsx'
import type { ThreadCommands } from './useThreadCommands.ts'

interface ThreadRowProps {
  thread: MailThread
  isSelected: boolean
  isTicked: boolean
  /**
   * Puts the snippet on the subject's line. Otherwise it has a line of its own, where a no-break
   * space keeps the height if there is no snippet.
   */
  isCompact: boolean
  /** Another thread is open beside the list. */
  isBesideOpen: boolean
  onOpen: () => void
  /**
   * `isRange` tells whether Shift was held. The change event can be of a kind that has no
   * `shiftKey`, which is why the row looks for the property before it reads it.
   */
  onTick: (ticked: boolean, isRange: boolean) => void
  commands: ThreadCommands
}

/**
 * Keeps no state of its own: selection and ticks come in as props, so the caller must pass new
 * values back before the row looks any different.
 */
export function ThreadRow({
  thread,
  isSelected,
  isTicked,
  isCompact,
  isBesideOpen,
  onOpen,
  onTick,
  commands,
}: ThreadRowProps) {
  const { t, locale } = useMailLocale()
  // ThreadPreview reads `thread.snippet` itself, so an empty value here must also turn the preview
  // off, as `!snippet` does below. Otherwise a hidden snippet would still show on hover.
  const snippet = usePrivacy('hideSnippets') ? '' : thread.snippet
  const [first = ''] = thread.participant_emails
  // Tries the stored name, then one made from the first address, then the text for nobody. Empty
  // strings fall through as well.
  const name = thread.sender_name || displayNameOf(first) || t('list.nobody')
  // The thread's own priority wins, and only null or undefined gives way to `ai_priority`. An own
  // value of 'normal' over an 'urgent' from there therefore draws no mark.
  const priority = thread.priority ?? thread.ai_priority
  const followUp = followUpOf(thread)
  // The checkbox lies beside the button, not in it, since HTML allows no control within a button
  // and a tick would open the thread as well. It shares its place with the avatar: hover, focus
  // within the row or a tick fades one out and the other in. Only opacity hides it, so the
  // keyboard can still reach it. A snoozed thread shows the time until which it sleeps, while the
  // tooltip keeps the time of the last message. No more than two labels are drawn, which leaves
  // room for the subject.
  const row = (
    <div
      className={cn(
        'group flex h-full w-full items-center border-b bg-background ps-3 hover:bg-muted',
        isSelected && 'bg-primary-tint hover:bg-primary-tint',
      )}
    >
      <span className="relative size-8 shrink-0">
        <MailAvatar
          email={first}
          name={name}
          className={cn(
            'group-hover:opacity-0 group-focus-within:opacity-0',
            isTicked && 'opacity-0',
          )}
        />
        <span
          className={cn(
            'absolute inset-0 grid place-items-center opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
            isTicked && 'opacity-100',
          )}
        >
          <Checkbox
            aria-label={t('list.tick', { subject: thread.subject })}
            checked={isTicked}
            onCheckedChange={(ticked, { event }) =>
              onTick(ticked, 'shiftKey' in event && event.shiftKey === true)
            }
          />
        </span>
      </span>
      <ThreadPreview thread={thread} isOff={isBesideOpen || !snippet}>
        <button
          type="button"
          data-thread-id={thread.id}
          aria-current={isSelected || undefined}
          onClick={onOpen}
          className="grid h-full min-w-0 flex-1 cursor-default content-center gap-0.5 px-3 text-start focus-visible:-outline-offset-2 focus-visible:outline-2 focus-visible:outline-ring"
        >
          <span className="flex items-center gap-1.5">
            {!thread.is_read && (
              <span
                role="img"
                aria-label={t('list.unread')}
                className="size-2 shrink-0 rounded-full bg-primary"
              />
            )}
            <span className={cn('truncate', !thread.is_read && 'font-semibold')}>{name}</span>
            {thread.message_count > 1 && (
              <span className="text-muted-foreground text-xs tabular-nums">
                {thread.message_count}
              </span>
            )}
            <PriorityMark priority={priority} />
            <span className="ms-auto flex shrink-0 items-center gap-1.5 text-muted-foreground text-xs">
              {thread.is_pinned && <Pin aria-label={t('list.pinned')} className="size-3.5" />}
              {thread.has_files && <Paperclip aria-label={t('list.files')} className="size-3.5" />}
              {thread.is_starred && (
                <Star
                  aria-label={t('list.starred')}
                  className="size-3.5 fill-current text-warning"
                />
              )}
              {thread.is_snoozed && (
                <AlarmClock aria-label={t('list.snoozed')} className="size-3.5" />
              )}
              <time title={wholeTime(thread.last_message_at, locale)} className="tabular-nums">
                {listTime(thread.is_snoozed ? thread.snooze_until : thread.last_message_at, locale)}
              </time>
            </span>
          </span>
          <span className="flex min-w-0 items-center gap-1.5">
            {followUp && (
              <Badge tone={urgencies[followUp.state]} className="shrink-0">
                {followUp.timeLeft}
              </Badge>
            )}
            {thread.labels.slice(0, 2).map((label) => (
              <span
                key={label}
                className="max-w-24 shrink-0 truncate rounded bg-accent px-1.5 text-xs"
              >
                {label}
              </span>
            ))}
            <span
              className={cn('truncate', thread.is_read ? 'text-muted-foreground' : 'font-medium')}
            >
              {thread.subject || t('list.noSubject')}
            </span>
            {isCompact && snippet && (
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{snippet}</span>
            )}
          </span>
          {!isCompact && (
            // On the same side as its subject, in whatever language it is.
            <span className="truncate text-left text-muted-foreground text-xs rtl:text-right">
              {snippet || '\u00a0'}
            </span>
          )}
        </button>
      </ThreadPreview>
    </div>
  )
  // The commands take lists, so the one thread goes in as an array. Where SwipeRow is disabled it
  // gives back its children as they are, and the context menu is then the outermost layer.
  return (
    <SwipeRow
      onSwipeArchive={() => commands.archive([thread])}
      onSwipeTrash={() => commands.trash([thread])}
    >
      <ContextMenu target={row}>
        <ThreadRowMenu thread={thread} commands={commands} />
      </ContextMenu>
    </SwipeRow>
  )
}

/**
 * Badge tones by the state of a follow-up. The state is used as the index directly, so each one
 * that followUpOf can give needs an entry.
 */
const urgencies = { overdue: 'destructive', due_soon: 'warning', waiting: 'primary' } as const

/**
 * Icon and colour class for each priority that is marked. The keys must match the values
 * PriorityMark lets through.
 */
const marks = {
  urgent: [CircleAlert, 'text-destructive'],
  important: [ChevronsUp, 'text-warning'],
} as const

/** Only what stands out: everything else is as usual. */
export function PriorityMark({ priority }: { priority: string | null }) {
  // Called before the early return, so that the hook runs whatever the priority is.
  const { t } = useMailLocale()
  // Null and any other string end here, which also narrows the type enough to index `marks`.
  if (priority !== 'urgent' && priority !== 'important') return null
  // `Mark` needs its capital, since JSX takes a lowercase tag for an HTML element.
  const [Mark, color] = marks[priority]
  // The priority's name is translated first and then put into the tooltip's text. The same label
  // names the icon for screen readers, as the icon itself is hidden from them.
  const label = t('priority.tooltip', { label: t(`priority.${priority}`) })
  return (
    <Tooltip content={label}>
      <span role="img" aria-label={label}>
        <Mark aria-hidden className={cn('size-3.5', color)} />
      </span>
    </Tooltip>
  )
}
