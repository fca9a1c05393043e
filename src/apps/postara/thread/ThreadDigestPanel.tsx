/*
 * Folds a digest of a conversation into one line with its mood and size, and opens to key points,
 * decisions, action items and answering times. These come from threadDigest and responseTimeStats,
 * which work on the given messages during rendering. A model's summary is a separate matter: it is
 * asked for only by a press, and only where the account has ai_since set. Its text is kept in this
 * component's state, so it outlasts folding but not unmounting.
 */
import { ChevronDown, Sparkles } from 'lucide-react'
import { useMemo, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { moodMarks, speedMarks } from '../parts/marks.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailMessage } from '../records/mail.ts'
import { digestsOf, usePostaraAI } from '../records/mailAi.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { responseSpeed, responseTimeStats, threadDigest } from './threadDigest.ts'

/**
 * Picks the largest fitting unit and rounds it: 45 gives "45 min", 90 gives "2 h" and 2160 gives
 * "2 d". Below an hour the number is printed as it comes, without rounding.
 */
const duration = (minutes: number) =>
  minutes < 60
    ? `${minutes} min`
    : minutes < 1440
      ? `${Math.round(minutes / 60)} h`
      : `${Math.round(minutes / 1440)} d`

/** What a longer thread comes to, folded until somebody wants it. */
export function ThreadDigestPanel({ messages }: { messages: readonly MailMessage[] }) {
  const { t } = useMailLocale()
  const { accountId, account } = useMailAccounts()
  const [isOpen, setOpen] = useState(false)
  const [summary, setSummary] = useState('')
  // The setter is handed to the hook as the receiver of the text, so the summary below is drawn
  // from state and not from what run returns.
  const call = usePostaraAI(setSummary)
  // Both results are kept until the messages array itself is replaced, so folding and unfolding
  // doesn't work through the mails again. An array changed in place would leave them stale.
  const digest = useMemo(() => threadDigest(messages), [messages])
  const times = useMemo(() => responseTimeStats(messages), [messages])
  // The constant tuple keeps each key a literal, which lets `digest.${key}` be checked as a text
  // key. The order here is the order on screen, and sections without lines are left out.
  const sections = [
    ['keyPoints', digest.keyPoints],
    ['decisions', digest.decisions],
    ['actionItems', digest.actionItems],
  ] as const
  // The summary request carries only the last three messages: of a thread of five, the third to
  // the fifth. They are wrapped in an object because digestsOf reads them from a thread, and the
  // cast covers the fields that this object lacks.
  return (
    <section className="rounded-lg border bg-muted/40">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex w-full items-center gap-2 px-3 py-2 text-start"
      >
        <ChevronDown
          aria-hidden
          className={`size-4 transition-transform ${isOpen ? '' : '-rotate-90 rtl:rotate-90'}`}
        />
        {t('digest.heading')}
        <DigestMood sentiment={digest.sentiment as 'neutral'} />
        <span className="ms-auto text-muted-foreground text-xs">
          {t('digest.size', { mails: digest.messageCount, words: digest.wordCount })}
        </span>
      </button>
      {isOpen && (
        <div className="grid gap-3 px-4 pb-3">
          {account?.ai_since && (
            <div className="grid justify-items-start gap-2">
              <Button
                variant="outline"
                size="sm"
                busy={call.isRunning}
                onClick={() =>
                  call.run({
                    action: 'summarize',
                    account_id: accountId!,
                    threadMessages: digestsOf({ messages: messages.slice(-3) } as never),
                  })
                }
              >
                <Sparkles aria-hidden />
                {t('digest.summarize')}
              </Button>
              {summary && <p className="whitespace-pre-wrap">{summary}</p>}
              <AiNotice call={call} />
            </div>
          )}
          {sections.map(([key, lines]) =>
            lines.length > 0 ? (
              <div key={key}>
                <h3 className="font-medium text-xs">{t(`digest.${key}`)}</h3>
                <ul className="list-disc ps-5">
                  {lines.map((line, at) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: a line may stand there twice.
                    <li key={at}>{line}</li>
                  ))}
                </ul>
              </div>
            ) : null,
          )}
          {times.length > 0 && (
            <div>
              <h3 className="font-medium text-xs">{t('responseTime.heading')}</h3>
              <ul className="flex flex-wrap gap-x-4 gap-y-1">
                {times.map((time) => (
                  <ResponseTime key={time.from} {...time} />
                ))}
              </ul>
            </div>
          )}
        </div>
      )}
    </section>
  )
}

/** How a thread sounds as a whole; nothing where that says little. */
function DigestMood({ sentiment }: { sentiment: 'positive' | 'mixed' | 'neutral' }) {
  const { t } = useMailLocale()
  // A neutral mood gets no badge, so the heading stays plain for such threads.
  if (sentiment === 'neutral') return null
  // The marks have no use for 'mixed' here, so it borrows the negative one. The label still takes
  // its text from the real sentiment and says mixed.
  const [Mark, tone] = moodMarks[sentiment === 'mixed' ? 'negative' : sentiment]
  return (
    <Badge tone={tone}>
      <Mark aria-hidden className="size-3" />
      {t(`digest.mood.${sentiment}`)}
    </Badge>
  )
}

/** How fast somebody answers in this thread. */
function ResponseTime({
  from,
  avgMinutes,
  responseCount,
}: ReturnType<typeof responseTimeStats>[number]) {
  const { t } = useMailLocale()
  // The speed chooses the icon and colour as well as the word in the tooltip, so the three agree.
  const speed = responseSpeed(avgMinutes)
  const [Mark, tone] = speedMarks[speed]
  // Shared by the tooltip and the visible line, which therefore show the same rounded duration.
  const values = {
    duration: duration(avgMinutes),
    count: responseCount,
    speed: t(`responseTime.speed.${speed}`),
  }
  return (
    <li className="min-w-0">
      <Tooltip content={t('responseTime.tooltip', values)}>
        <span className="flex items-center gap-1.5">
          <Badge tone={tone}>
            <Mark aria-hidden className="size-3" />
          </Badge>
          <span className="truncate">{from}</span>
          <span className="shrink-0 text-muted-foreground">~{values.duration}</span>
        </span>
      </Tooltip>
    </li>
  )
}
