/*
 * Reads the letters and updates of a round, or gives samples in their place, and works out how the
 * letters were received. useRoundMail runs two queries and joins them into one state for the view;
 * mailFigures counts over whichever letters it is given, such as those of one update. The samples
 * have the shape of the database rows, so whoever uses them needs no second path.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { useFundraiseState } from '../records/fundraise.ts'

export type Letter = Row<'capitra_letters'>
export type InvestorUpdate = Row<'capitra_updates'>

/**
 * Without a workspace the query is disabled, so the empty id in the filter is never asked for.
 */
const lettersOf = (workspaceId: string | undefined, roundId: string) =>
  tableQuery<Letter[]>({
    key: ['capitra-letters', roundId],
    tables: ['capitra_letters'],
    enabled: workspaceId !== undefined,
    // Read page by page. The second order, by id, settles letters of the same moment; without it
    // they could change places between two pages, and one would come twice while another is
    // missed.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('capitra_letters')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .eq('round_id', roundId)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

const updatesOf = (workspaceId: string | undefined, roundId: string) =>
  tableQuery<InvestorUpdate[]>({
    key: ['capitra-updates', roundId],
    tables: ['capitra_updates'],
    enabled: workspaceId !== undefined,
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('capitra_updates')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .eq('round_id', roundId)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/**
 * A moment counted from today, at nine in UTC: on 2027-03-10, -8 gives 2027-03-02T09:00:00+00:00.
 * The samples take it when the module loads, so they look recent whenever that is.
 */
const at = (days: number) => `${addDays(localToday(), days)}T09:00:00+00:00`
/**
 * The id is made of the investor and the day, so one investor can have only one sample letter a
 * day. A letter that was opened was opened when it was sent, and an answer came the day after.
 */
const sampleLetter = (
  investor: number,
  subject: string,
  days: number,
  [opens, clicks, replies]: [number, number, number],
  update_id: string | null = null,
): Letter => ({
  id: `letter-${investor}-${days}`,
  workspace_id: '',
  round_id: 'round-1',
  investor_id: `inv-${investor}`,
  update_id,
  sent_by: null,
  to_email: 'sample@example.com',
  subject,
  body: '',
  status: 'sent',
  error: null,
  opens,
  clicks,
  replies,
  sent_at: at(days),
  opened_at: opens ? at(days) : null,
  replied_at: replies ? at(days + 1) : null,
  created_at: at(days),
})

/**
 * Its id is the one that four of the sample letters carry as their update.
 */
const sampleUpdates: InvestorUpdate[] = [
  {
    id: 'update-1',
    workspace_id: '',
    round_id: 'round-1',
    subject: 'Two new customers in December',
    body: 'Hi {{name}},\n\nDecember brought two new customers and our first month without churn.',
    created_by: null,
    created_at: at(-8),
  },
]

/**
 * Newest first by hand, in the order the query would give.
 */
const sampleLetters: Letter[] = [
  sampleLetter(10, 'An introduction', -7, [2, 0, 0]),
  sampleLetter(1, 'Two new customers in December', -8, [3, 1, 1], 'update-1'),
  sampleLetter(5, 'Two new customers in December', -8, [1, 0, 0], 'update-1'),
  sampleLetter(6, 'Two new customers in December', -8, [2, 1, 0], 'update-1'),
  sampleLetter(7, 'Two new customers in December', -8, [0, 0, 0], 'update-1'),
  sampleLetter(11, 'An introduction', -11, [0, 0, 0]),
  sampleLetter(8, 'Thank you for your time', -12, [4, 2, 1]),
]

/** The letters and updates of the round in front, the newest first. */
export function useRoundMail(): {
  letters: readonly Letter[]
  updates: readonly InvestorUpdate[]
  query: QueryState<unknown>
} {
  const { workspaceId, activeRound, isSample } = useFundraiseState()
  // For samples the owner is undefined, which turns both queries off. The hooks below still run,
  // as React needs them in the same order at each render.
  const owner = isSample ? undefined : workspaceId
  const letters = useQuery(lettersOf(owner, activeRound.id))
  const updates = useQuery(updatesOf(owner, activeRound.id))
  useLiveRows(['capitra_letters', 'capitra_updates'], 'workspace_id', owner)
  if (isSample) {
    return {
      letters: sampleLetters,
      updates: sampleUpdates,
      query: { data: true, error: null, refetch: () => undefined },
    }
  }
  // The data counts as there only when both queries have answered. An empty list is truthy, so a
  // round without mail is loaded and not waiting. Until then the lists are empty rather than
  // undefined.
  return {
    letters: letters.data ?? [],
    updates: updates.data ?? [],
    query: {
      data: (letters.data && updates.data) || undefined,
      error: letters.error ?? updates.error,
      refetch: () => Promise.all([letters.refetch(), updates.refetch()]),
    },
  }
}

/** Of some letters: how many were opened, pressed on and answered. Nothing where nobody can count it. */
export function mailFigures(letters: readonly Letter[]) {
  // A rate in whole percent of the letters that can be counted. Null means unknown and is left
  // out: of opens 2, 0, null and null, one of two was opened, which is 50 and not 25. Where
  // nothing can be counted the rate is undefined, not 0.
  const share = (field: 'opens' | 'clicks' | 'replies') => {
    const counted = letters.filter((one) => one[field] !== null)
    return counted.length > 0
      ? Math.round((counted.filter((one) => one[field]).length / counted.length) * 100)
      : undefined
  }
  // Counts letters, not events: one opened three times adds 1. Null and 0 both add nothing.
  const count = (field: 'opens' | 'clicks' | 'replies') =>
    letters.filter((one) => one[field]).length
  return {
    recipientCount: letters.length,
    openCount: count('opens'),
    clickCount: count('clicks'),
    replyCount: count('replies'),
    openRate: share('opens'),
    replyRate: share('replies'),
  }
}

/**
 * The words and colour for a letter's status. What surely didn't arrive is destructive, while an
 * unknown outcome only warns.
 */
export const letterStates: Record<
  string,
  { label: string; tone: 'neutral' | 'success' | 'warning' | 'destructive' }
> = {
  waiting: { label: 'On its way', tone: 'neutral' },
  sent: { label: 'Sent', tone: 'neutral' },
  failed: { label: 'Not delivered', tone: 'destructive' },
  bounced: { label: 'Came back', tone: 'destructive' },
  dropped: { label: 'Not sent', tone: 'destructive' },
  uncertain: { label: 'Perhaps not delivered', tone: 'warning' },
}
