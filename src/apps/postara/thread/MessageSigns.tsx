/*
 * Draws the small badges above the body of a mail: the sender's standing, the mood and the reading
 * time. Mood and reading time are worked out on the spot from the mail's text, while the sender's
 * figures come from the database through a cached query. Each badge decides for itself whether it
 * has something to say and renders nothing otherwise.
 */
import { useQuery } from '@tanstack/react-query'
import { Clock } from 'lucide-react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { readNumber, readObject } from '#lib/read.ts'
import { splitMail } from '#lib/support/splitMail.ts'
import { moodMarks, senderMarks } from '../parts/marks.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailMessage } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { messageSentiment } from './messageMood.ts'
import { reputationLevel, responseUnit } from './senderReputation.ts'

/** What can be said of a mail before it is read: who writes, how it sounds, and how long it takes. */
export function MessageSigns({ message }: { message: MailMessage }) {
  // Only what the sender wrote in this mail counts; earlier mails quoted below it neither colour
  // the mood nor lengthen the reading time.
  const text = splitMail(message.body_text ?? '').text
  // Programs have no mood.
  const isPersonal = !message.is_sent && !message.is_automatic && !message.category
  // When no badge renders, the span has no children and empty:hidden takes it out of the layout.
  return (
    <span className="flex flex-wrap gap-1.5 empty:hidden">
      {!message.is_sent && <SenderReputationBadge email={message.from_email} />}
      {isPersonal && <SentimentBadge text={text} />}
      <ReadTimeBadge text={text} />
    </span>
  )
}

function SentimentBadge({ text }: { text: string }) {
  const { t } = useMailLocale()
  const { sentiment, confidence } = messageSentiment(text)
  if (sentiment === 'neutral') return null
  const label = t(`sentiment.${sentiment}`)
  const [Mark, tone] = moodMarks[sentiment]
  // The confidence is a fraction: 0.82 becomes 82 in the tooltip.
  return (
    <Tooltip
      content={t('sentiment.tooltip', { label, confidence: Math.round(confidence * 100) })}
      delay={200}
    >
      <span>
        <Badge tone={tone}>
          <Mark aria-hidden className="size-3" />
          {label}
        </Badge>
      </span>
    </Tooltip>
  )
}

/** Words that people read in a minute. */
const pace = 220

function ReadTimeBadge({ text }: { text: string }) {
  const { t } = useMailLocale()
  const words = text.match(/\S+/g)?.length ?? 0
  if (words < 10) return null
  // For 10 words, 10 / 220 rounds to 0 and is lifted to 1; 330 words give 1.5, which rounds to 2.
  const minutes = Math.max(1, Math.round(words / pace))
  return (
    <Tooltip content={t('readTime.tooltip', { words, minutes })}>
      <span>
        <Badge tone="outline">
          <Clock aria-hidden className="size-3" />
          {t('readTime.minutesShort', { minutes })}
        </Badge>
      </span>
    </Tooltip>
  )
}

/**
 * Account and address are both in the key, so mails from one sender share an answer, fresh for
 * five minutes, and mailboxes don't mix.
 */
const senderQuery = (accountId: string | null, email: string) =>
  tableQuery({
    key: ['postara', 'sender', accountId, email],
    tables: [],
    enabled: accountId !== null,
    staleTime: 5 * 60_000,
    read: async () => {
      // The account isn't null here, since enabled holds the query back until there is one.
      const asked = { p_account_id: accountId!, p_email: email }
      const { emailCount, avgResponseHours } = readObject(
        await callDatabase('postara_sender', asked),
      )
      // A missing average stays null, as 0 would claim that answers come at once.
      return {
        emailCount: readNumber(emailCount, 0),
        avgResponseHours: typeof avgResponseHours === 'number' ? avgResponseHours : null,
      }
    },
  })

function SenderReputationBadge({ email }: { email: string }) {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { data } = useQuery(senderQuery(accountId, email))
  // While the figures load, when they fail or without an account, the badge is left out and the
  // others show without it.
  if (!data) return null
  const [unit, n] = responseUnit(data.avgResponseHours)
  const level = reputationLevel(data.emailCount)
  const [Mark, tone] = senderMarks[level]
  return (
    <Tooltip
      delay={0}
      content={
        <span className="grid">
          <span>{email}</span>
          <span>{t('senderRep.emailsCount', { count: data.emailCount })}</span>
          <span>{t(`senderRep.${unit}`, { n })}</span>
        </span>
      }
    >
      <span>
        <Badge tone={tone}>
          <Mark aria-hidden className="size-3" />
          {t(`senderRep.${level}`)}
        </Badge>
      </span>
    </Tooltip>
  )
}
