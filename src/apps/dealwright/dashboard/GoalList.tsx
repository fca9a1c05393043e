/*
 * Shows a card with one bar for each goal in the workspace settings. Deals and activities come
 * from the CRM hook, but sent e-mails are counted by a query of their own. Each row puts these
 * into computeGoalProgress and sets the result against the target, converted where it is money.
 */
import { useQuery } from '@tanstack/react-query'
import { Target } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { BackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Card } from '#core/ui/Card.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { computeGoalProgress, type Goal, goalPeriod } from '#lib/deals/metrics.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'

/**
 * The type asks for a label for each kind of goal, so a new kind fails to compile until it has
 * one.
 */
const labels: Record<Goal['type'], string> = {
  revenue: 'Revenue',
  deals_closed: 'Deals closed',
  activities_logged: 'Activities done',
  emails_sent: 'E-mails sent',
}

/** Counted by the database, which knows them all. */
const mailsSince = (workspaceId: string | undefined, since: string) =>
  tableQuery<number>({
    key: ['dealwright-mail-count', workspaceId ?? null, since],
    tables: ['dealwright_email_sends'],
    enabled: workspaceId !== undefined,
    // With head set, the request returns the count and no rows, however many e-mails there are.
    // The signal lets a request that is no longer wanted be aborted.
    read: async (signal) => {
      const { count, error } = await supabase
        .from('dealwright_email_sends')
        .select('id', { count: 'exact', head: true })
        .eq('workspace_id', workspaceId ?? '')
        .gte('sent_at', since)
        .abortSignal(signal)
      // Throwing marks the query as failed; returning 0 would look like a real count.
      if (error) throw new BackendError('server', 'The e-mails could not be counted.')
      return count ?? 0
    },
  })

/** How far this month's and this quarter's goals are. Nothing where none are set. */
export function GoalList() {
  const { settings } = useCrm()
  if (settings.goals.length === 0) return null
  return (
    <Card className="flex flex-col gap-3">
      <h3 className="flex items-center gap-2 font-medium">
        <Target aria-hidden className="size-4 text-muted-foreground" />
        Goals
      </h3>
      {settings.goals.map((goal) => (
        <GoalRow key={goal.id} goal={goal} />
      ))}
    </Card>
  )
}

function GoalRow({ goal }: { goal: Goal }) {
  const { workspaceId, deals, activities, amountOf, settings, zone } = useCrm()
  const clock = { now: new Date(), zone }
  const money = useMoney()
  const isMail = goal.type === 'emails_sent'
  // The start of the goal's period is part of the query key, so a new month or quarter gets its
  // own count.
  const since = new Date(goalPeriod(goal, clock).from).toISOString()
  // Hooks cannot be called conditionally, so for other goals the workspace is withheld, which
  // disables the query and leaves mails undefined.
  const mails = useQuery(mailsSince(isMail ? workspaceId : undefined, since)).data
  const value = computeGoalProgress(goal, deals, activities, mails, amountOf, clock)
  const isMoney = goal.type === 'revenue'
  // A goal without a currency of its own is taken to be in that of the settings.
  const { currency = settings.currency } = goal
  // In the currency of the sums; without a rate, nobody can say how far it is.
  const target = isMoney ? amountOf({ value: goal.target, currency }) : goal.target
  // Only money is rounded to whole units: 1234.6 becomes 1235 before it is written.
  const write = (figure: number) => (isMoney ? money(Math.round(figure)) : writeFigure(figure))
  // If the target cannot be converted, it is written in its own currency. The bar then divides by
  // infinity and stays at 0%, as it does for a target of 0. Going past the goal stops at 100%: 150
  // of 100 fills the bar, while the text still says 150.
  return (
    <div className="flex flex-col gap-1">
      <p className="flex justify-between gap-2">
        <span>
          {labels[goal.type]}, {goal.period === 'quarterly' ? 'this quarter' : 'this month'}
        </span>
        <span className="tabular-nums">
          {write(value)} of {target === undefined ? money(goal.target, currency) : write(target)}
        </span>
      </p>
      <div className="h-1.5 overflow-hidden rounded-full bg-accent">
        <div
          className="h-full bg-primary"
          style={{
            width: `${Math.min(100, (value / (target || Number.POSITIVE_INFINITY)) * 100)}%`,
          }}
        />
      </div>
    </div>
  )
}
