/*
 * Offers up to three suggested answers from a model, or heuristic ones in their place, as chips
 * above the reply box. The last message of the thread decides whether chips are shown at all, and
 * account, preferences and mode decide whether the model is asked. Either source is brought into
 * the SmartReply shape, so the chips are drawn and chosen in one way. Choosing one only hands its
 * text to the caller; nothing is sent from here.
 */
import { useQuery } from '@tanstack/react-query'
import {
  ArrowRight,
  Calendar,
  CircleHelp,
  MessageSquare,
  RefreshCw,
  Sparkles,
  ThumbsUp,
  X,
  Zap,
} from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailThread } from '../records/mail.ts'
import { askForReplies } from '../records/mailAi.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { heuristicSmartReplies, type SmartReply, toneOf } from './smartReplies.ts'

/**
 * Icon and colour for each tone. A tone that toneOf or the heuristics can return needs an entry
 * here, because the chips destructure the pair without a fallback.
 */
const signs = {
  positive: [ThumbsUp, 'text-success'],
  neutral: [MessageSquare, 'text-muted-foreground'],
  question: [CircleHelp, 'text-primary'],
  schedule: [Calendar, 'text-warning'],
} as const

/** Short answers to begin with: a model's where the mailbox's owner lets it read, and some usual ones otherwise. */
export function SmartReplyChips({
  thread,
  onSelect,
}: {
  thread: MailThread
  /**
   * Called about 200 ms after the press, not during it.
   */
  onSelect: (text: string) => void
}) {
  const { t } = useMailLocale()
  const { accountId, account, demoMode } = useMailAccounts()
  const { smartRepliesEnabled } = useMailPreferences().preferences
  const [isDismissed, setDismissed] = useState(false)
  // Id of the chip just pressed, or '' when none is. While it is set, all chips are disabled.
  const [chosen, setChosen] = useState('')
  const last = thread.messages?.at(-1)
  // Nobody answers themselves, or a newsletter.
  const wantsAnswer = !last?.is_sent && !last?.is_automatic && !last?.leave_link
  // Mail goes to the model only if all of these hold: the account has ai_since set, the preference
  // is on, this isn't the sample mailbox, the last message wants an answer, and there is some text
  // to go by.
  const asks =
    Boolean(account?.ai_since) &&
    smartRepliesEnabled &&
    !demoMode &&
    wantsAnswer &&
    Boolean(last?.body_text || thread.snippet)
  // The id of the last message is part of the key, so a new mail brings a new request, while going
  // back to a thread within five minutes uses the earlier answers.
  const { data, isFetching, isError, refetch } = useQuery({
    queryKey: ['postara', 'smart-replies', thread.id, last?.id],
    enabled: asks,
    staleTime: 5 * 60_000,
    gcTime: 30 * 60_000,
    retry: 1,
    queryFn: ({ signal }) => askForReplies(accountId!, thread, signal),
  })
  // Stands after the hooks, which have to run in the same order on every render.
  if (isDismissed || !wantsAnswer) return null
  const suggested = (data ?? [])
    .slice(0, 3)
    .map((text, at): SmartReply => ({ id: `ai-${at}`, text, tone: toneOf(text), source: 'ai' }))
  // The heuristic answers also fill in while the model is still working, after it failed and when
  // it returned an empty list, so the chips may be replaced once its answers arrive.
  const replies = suggested.length > 0 ? suggested : heuristicSmartReplies(thread)
  // Keeps the pressed look visible for a moment before the text is handed over. The other chips
  // are disabled meanwhile, so a quick second press can't insert another answer.
  const choose = (reply: SmartReply) => {
    setChosen(reply.id)
    setTimeout(() => {
      setChosen('')
      onSelect(reply.text)
    }, 200)
  }
  return (
    <section aria-label={t('smartReply.quickReplies')} className="grid gap-1.5">
      <header className="flex items-center gap-1 text-muted-foreground text-xs">
        {suggested.length > 0 ? (
          <Sparkles aria-hidden className="size-3.5 text-primary" />
        ) : (
          <Zap aria-hidden className="size-3.5" />
        )}
        {t(suggested.length > 0 ? 'smartReply.aiReplies' : 'smartReply.quickReplies')}
        {isFetching && suggested.length === 0 && (
          <span role="img" aria-label={t('smartReply.generatingAria')}>
            <Spinner className="size-3.5" />
          </span>
        )}
        {isError && (
          <IconButton
            variant="ghost"
            size="icon-sm"
            icon={RefreshCw}
            label={t('smartReply.retry')}
            onClick={() => refetch()}
          />
        )}
        <IconButton
          variant="ghost"
          size="icon-sm"
          icon={X}
          label={t('smartReply.dismiss')}
          className="ms-auto"
          onClick={() => setDismissed(true)}
        />
      </header>
      <ul className="flex flex-wrap gap-1.5">
        {replies.map((reply) => {
          const [Sign, color] = signs[reply.tone]
          return (
            <li key={reply.id} className="max-w-full">
              <button
                type="button"
                title={reply.text}
                disabled={chosen !== ''}
                aria-pressed={chosen === reply.id}
                onClick={() => choose(reply)}
                className="flex max-w-full items-center gap-1.5 rounded-full border px-3 py-1 hover:bg-muted disabled:opacity-60 aria-pressed:border-primary"
              >
                <Sign aria-hidden className={cn('size-3.5 shrink-0', color)} />
                <span className="truncate">{reply.text}</span>
                {reply.source === 'ai' && (
                  <Sparkles
                    aria-label={t('smartReply.aiBadgeAria')}
                    className="size-3 shrink-0 text-primary"
                  />
                )}
                <ArrowRight
                  aria-hidden
                  className="size-3 shrink-0 text-muted-foreground rtl:rotate-180"
                />
              </button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
