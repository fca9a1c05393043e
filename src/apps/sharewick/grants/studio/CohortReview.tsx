import { Checkbox } from '#core/ui/Checkbox.tsx'
import type { CohortAllocation } from '#lib/grants/cohort.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'

interface CohortReviewProps {
  allocation: CohortAllocation
  leftOut: ReadonlySet<string>
  onLeaveOut: (id: string, out: boolean) => void
}

/** Everybody's grant before it is issued. Who is left out gets none, and nobody else gets more. */
export function CohortReview({ allocation, leftOut, onLeaveOut }: CohortReviewProps) {
  const { format } = useEquity()
  const { formatPercent } = useFigures()
  const chosen = allocation.members.filter(({ id, options }) => options > 0 && !leftOut.has(id))
  const total = sum(chosen.map(({ options }) => options))
  return (
    <div className="overflow-hidden rounded-lg border bg-card">
      <table className="w-full tabular-nums">
        <thead className="text-left text-muted-foreground text-xs">
          <tr className="[&>th]:h-9 [&>th]:border-b [&>th]:px-3 [&>th]:font-medium">
            <th>Recipient</th>
            <th>Role</th>
            <th className="text-right">Score</th>
            <th className="text-right">Options</th>
            <th className="text-right">Fully diluted</th>
          </tr>
        </thead>
        <tbody>
          {allocation.members.map((member) => (
            <tr key={member.id} className="[&>td]:h-9 [&>td]:border-b [&>td]:px-3">
              <td>
                <Checkbox
                  label={member.name.trim() || '—'}
                  checked={!leftOut.has(member.id)}
                  onCheckedChange={(checked) => onLeaveOut(member.id, !checked)}
                />
              </td>
              <td className="text-muted-foreground">{member.band?.label}</td>
              <td className="text-right">{member.weightOverridden ? '—' : member.score}</td>
              <td className="text-right">{format.formatNumber(member.options)}</td>
              <td className="text-right">
                {member.pctOfFdBase !== undefined && formatPercent(member.pctOfFdBase)}
              </td>
            </tr>
          ))}
        </tbody>
        <tfoot className="font-medium">
          <tr className="[&>td]:h-9 [&>td]:px-3">
            <td colSpan={3}>{plural(chosen.length, 'grant')}</td>
            <td className="text-right">{format.formatNumber(total)}</td>
            <td />
          </tr>
        </tfoot>
      </table>
    </div>
  )
}
