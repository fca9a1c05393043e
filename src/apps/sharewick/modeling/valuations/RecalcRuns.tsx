import { Undo2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation, writeShortMoment } from '#core/ui/notation.ts'
import { useFixed } from '#core/ui/numberLocale.ts'
import { Section } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { type FmvRecalcRun, rollbackFmvRecalc, useFmvRecalcAudit } from '../../records/fmvRuns.ts'

/** Every recalculation of the grants' values, and the way back from each. */
export function RecalcRuns() {
  const { companyId } = useEquity()
  const { data: runs, error, refetch } = useFmvRecalcAudit(companyId)
  if (error) {
    return (
      <LoadFailure
        title="The recalculations could not be loaded."
        error={error}
        onRetry={refetch}
      />
    )
  }
  if (!runs?.length) return null
  return (
    <Section title="Recalculations of grants">
      <div className="overflow-x-auto rounded-lg border bg-card">
        <table className="w-full text-left [&_td]:h-9 [&_td]:px-3 [&_th]:h-9 [&_th]:px-3">
          <thead className="text-2xs text-muted-foreground uppercase tracking-wide">
            <tr className="border-b">
              <th className="font-medium">When</th>
              <th className="font-medium">Who</th>
              <th className="text-right font-medium">FMV</th>
              <th className="text-right font-medium">Grants updated</th>
              <th className="w-36 text-right font-medium">Rollback</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {runs.map((run) => (
              <RecalcRunRow key={run.id} run={run} />
            ))}
          </tbody>
        </table>
      </div>
    </Section>
  )
}

/** "Rolled back 3 Apr 2027, 10:12 AM by Maya Chen — 12 restored". */
const rollbackWords = (run: FmvRecalcRun, writeMoment: (moment: string) => string) =>
  [
    `Rolled back ${writeMoment(run.rolled_back_at!)}`,
    run.rolled_back_by_name && ` by ${run.rolled_back_by_name}`,
    run.rolled_back_count !== null && ` — ${run.rolled_back_count} restored`,
  ]
    .filter(Boolean)
    .join('')

function RecalcRunRow({ run }: { run: FmvRecalcRun }) {
  const { settings, canEdit } = useEquity()
  const fixed = useFixed()
  const { moment: writeMoment } = useNotation()
  const { grants_updated: updated, created_at: ranAt } = run

  const rollBack = async () => {
    const agreed = await confirm({
      title: 'Roll back this recalculation?',
      description: `This will restore the previous FMV on ${plural(updated, 'grant')} from this run on ${writeMoment(ranAt)}. This action can only be performed once per run.`,
      confirmLabel: 'Restore prior FMV',
    })
    // A refusal tells its reason in a toast.
    if (agreed) await rollbackFmvRecalc(run.id).catch(() => {})
  }

  return (
    <tr className={cn(run.rolled_back_at && 'opacity-60')}>
      <td title={new Date(ranAt).toISOString()}>{writeShortMoment(ranAt)}</td>
      <td title={run.ran_by_email ?? undefined}>
        {run.ran_by_name || run.ran_by_email || (run.ran_by ? 'Unknown user' : 'System')}
      </td>
      <td className="text-right tabular-nums">
        {run.fmv_per_share === null
          ? '—'
          : `${settings.currency} ${fixed(Number(run.fmv_per_share), 4)}`}
      </td>
      <td className={cn('text-right tabular-nums', updated > 0 && 'font-medium text-success')}>
        {updated}
      </td>
      <td className="text-right">
        {run.rolled_back_at ? (
          <span title={rollbackWords(run, writeMoment)}>
            <Badge>Rolled back</Badge>
          </span>
        ) : updated > 0 && canEdit ? (
          <Button size="sm" variant="outline" onClick={rollBack}>
            <Undo2 aria-hidden />
            Rollback
          </Button>
        ) : (
          '—'
        )}
      </td>
    </tr>
  )
}
