/*
 * Sums up today's received mail in one card. The threads come from the database or from the demo
 * inbox, and then go two ways: summarizeToday makes the counts, senders and category, and
 * keywordWeights finds the words for the badges. Until there are threads the card renders nothing.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { Json } from '#lib/database.generated.ts'
import { demoThreads } from '../demo/demoThreads.ts'
import { categories } from '../inbox/folders.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { keywordWeights, summarizeToday } from './today.ts'

/**
 * Serves both as the limit of the request and as the total from which the card shows "500+"
 * instead of an exact number.
 */
const atMost = 500

/**
 * The date is part of the key, so a render after midnight asks anew instead of showing yesterday's
 * threads from the cache.
 */
const todayQuery = (accountId: string | null) =>
  tableQuery({
    key: ['postara', 'today', accountId, new Date().toDateString()],
    tables: ['postara_threads'],
    enabled: accountId !== null,
    staleTime: 60_000,
    read: async (signal): Promise<MailThread[]> => {
      // Midnight is taken in the browser's time zone and sent as UTC: two hours east of UTC, it is
      // 22:00 of the day before. The outer Date is needed because setHours returns a plain number.
      const midnight = new Date(new Date().setHours(0, 0, 0, 0)).toISOString()
      const p_wish = { folder: 'all', operators: { after: midnight } } as Json
      const asked = { p_account_id: accountId!, p_wish, p_limit: atMost }
      const found = dataOf(await supabase.rpc('postara_list', asked).abortSignal(signal)) ?? []
      return found.filter(({ has_received }) => has_received)
    },
  })

/** What today brought, and of what it speaks. */
export function TodayCard() {
  const { t } = useMailLocale()
  const { accountId, demoMode } = useMailAccounts()
  const { data } = useQuery(todayQuery(accountId))
  const threads = demoMode ? demoThreads('inbox') : data
  // A word needs a weight above 2: once in a subject gives 2 and isn't enough, but once more in a
  // snippet makes 3. Equal weights go by alphabet, which keeps the order steady. The hook stands
  // before the early return because hooks must run on every render.
  const words = useMemo(
    () =>
      [...keywordWeights(threads ?? [])]
        .filter(([, weight]) => weight > 2)
        .sort(([a, x], [b, y]) => y - x || a.localeCompare(b))
        .slice(0, 10)
        .map(([word]) => word),
    [threads],
  )
  if (!threads) return null
  const { total, unread, starred, urgent, topSenders, topCategory, partOfDay } =
    summarizeToday(threads)
  // Categories arrive in lower case from summarizeToday; one that isn't in the list is shown by
  // its key.
  const categoryName = (key: string) => {
    const known = categories.find((each) => each.key === key)
    return known ? t(known.label) : key
  }
  const count = total >= atMost ? `${atMost}+` : total
  return (
    <Card className="grid gap-2 p-4">
      <h2 className="font-medium">{t(`today.${partOfDay}`)}</h2>
      <p className="text-muted-foreground">
        {t('today.counts', { total: count, unread, starred, urgent })}
        {topCategory && ` · ${t('today.mostly', { category: categoryName(topCategory.name) })}`}
      </p>
      {topSenders.length > 0 && (
        <p>{topSenders.map(({ name, count: mails }) => `${name} (${mails})`).join(' · ')}</p>
      )}
      {words.length > 0 && (
        <p className="flex flex-wrap gap-1.5">
          {words.map((word) => (
            <Badge key={word}>{word}</Badge>
          ))}
        </p>
      )}
    </Card>
  )
}
