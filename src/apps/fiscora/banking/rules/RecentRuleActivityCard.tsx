import { useQuery } from '@tanstack/react-query'
import { Badge } from '#core/ui/Badge.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { formatActivityTime } from '#lib/banking/ruleSchedules.ts'
import { amountText } from '#lib/money.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { LineStatus } from '../transactions/lineStatus.tsx'
import { bankRuleActivity } from './bankRules.ts'

const sourceTones = { scheduled: 'primary', auto: 'success' } as const

/** What the rules did last: which one, with which line, and why. */
export function RecentRuleActivityCard({ limit = 50 }: { limit?: number }) {
  const { companyId } = useCompanyContext()
  const { moment: writeMoment } = useNotation()
  const { data, error, isLoading } = useQuery(bankRuleActivity(companyId, limit))
  return (
    <section className="flex min-h-0 flex-col rounded-lg border bg-card">
      <header className="flex items-baseline justify-between border-b px-4 py-2.5">
        <h2 className="font-semibold">Recent rule activity</h2>
        <span className="text-muted-foreground text-xs">Last {limit} applications</span>
      </header>
      {isLoading ? (
        <p className="flex items-center gap-2 p-4 text-muted-foreground">
          <Spinner /> Loading…
        </p>
      ) : error ? (
        <p role="alert" className="p-4 text-destructive">
          {error.message || 'Failed to load activity'}
        </p>
      ) : !data?.length ? (
        <p className="p-4 text-muted-foreground">
          No rule applications yet. Use “Run rules now” to apply your active rules.
        </p>
      ) : (
        <ul className="min-h-0 divide-y overflow-y-auto">
          {data.map((row) => (
            <li key={row.id} className="flex items-center gap-4 px-4 py-2">
              <div className="min-w-0 flex-1">
                <p className="flex items-center gap-2">
                  <span className="truncate font-medium">{row.rule_name ?? '(deleted rule)'}</span>
                  <Badge tone={sourceTones[row.source as keyof typeof sourceTones]}>
                    {row.source}
                  </Badge>
                  {row.txn_status && (
                    <span className="text-xs">
                      <LineStatus status={row.txn_status} />
                    </span>
                  )}
                </p>
                <p className="truncate text-muted-foreground text-xs">
                  {row.txn_description || '—'}
                  {row.reason && ` · ${row.reason}`}
                </p>
              </div>
              {row.txn_amount !== null && row.txn_type && (
                <span className="tabular-nums">
                  {row.txn_type === 'credit' ? '+' : '-'}
                  {amountText(row.txn_amount)}
                </span>
              )}
              <time
                dateTime={row.applied_at}
                title={writeMoment(row.applied_at)}
                className="w-28 shrink-0 text-right text-muted-foreground text-xs"
              >
                {formatActivityTime(row.applied_at)}
              </time>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

export default function RuleActivityPage() {
  return <RecentRuleActivityCard limit={100} />
}
