import { Megaphone } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { percentOfWhole } from '#lib/number.ts'
import { mailFigures, useRoundMail } from '../letters/letters.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { UpdateFigures } from './UpdateFigures.tsx'

const most = 10

/** Which updates are read, and by whom. */
export default function UpdateInsights() {
  const { letters, updates } = useRoundMail()
  const { investorOf } = useFundraiseState()
  const readers = useMemo(() => {
    const own = letters.filter(({ update_id }) => update_id)
    return [...Map.groupBy(own, ({ investor_id }) => investor_id)]
      .flatMap(([id, list]) => {
        const investor = investorOf(id)
        const opened = list.filter(({ opens }) => opens).length
        return investor ? [{ investor, opened, sent: list.length }] : []
      })
      .sort((a, b) => b.opened / b.sent - a.opened / a.sent || b.sent - a.sent)
  }, [letters, investorOf])
  if (updates.length === 0) {
    return (
      <EmptyState
        icon={Megaphone}
        title="Nothing to compare yet"
        description="After the first updates you see here which are read, and by whom."
        className="m-auto"
      />
    )
  }
  const quiet = readers.filter(({ opened }) => opened === 0)
  return (
    <>
      <UpdateFigures />
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
        <Panel title="By update">
          <ol className="flex flex-col gap-3">
            {updates.map(({ id, subject }) => {
              const { openCount, recipientCount } = mailFigures(
                letters.filter(({ update_id }) => update_id === id),
              )
              const rate = percentOfWhole(openCount, recipientCount)
              return (
                <li key={id}>
                  <p className="mb-1 flex justify-between gap-3">
                    <span className="truncate">{subject}</span>
                    <span className="text-muted-foreground tabular-nums">{Math.round(rate)}%</span>
                  </p>
                  <Bar fraction={rate / 100} />
                </li>
              )
            })}
          </ol>
        </Panel>
        <Panel title="Who reads them">
          <ul className="flex flex-col">
            {readers.slice(0, most).map(({ investor, opened, sent }) => (
              <InvestorRow key={investor.id} investor={investor}>
                <span className="text-muted-foreground text-xs tabular-nums">
                  {opened} of {sent}
                </span>
              </InvestorRow>
            ))}
          </ul>
          {quiet.length > 0 && (
            <p className="text-muted-foreground text-xs">
              <Badge tone="warning">{quiet.length}</Badge> opened none so far.
            </p>
          )}
        </Panel>
      </div>
    </>
  )
}
