import { ArrowRight, Layers } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { GroupingControl } from '../charts/GroupingControl.tsx'
import { OwnershipChart } from '../charts/OwnershipChart.tsx'
import { dilutedSlices, type Grouping, issuedSlices } from '../charts/slices.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useRounds } from '../records/rounds.ts'
import type { CapTableViewProps } from './capTableView.ts'
import { KeyFigures } from './KeyFigures.tsx'
import { LatestTransactions } from './LatestTransactions.tsx'
import { RoundsTable } from './RoundsTable.tsx'
import { RoundsTimeline } from './RoundsTimeline.tsx'

export function Overview({ capital, basis, onBasisChange, onOpen }: CapTableViewProps) {
  const { companyId, navigate } = useEquity()
  const { rounds, query } = useRounds(companyId)
  const [groupBy, setGroupBy] = useState<Grouping>('holder')
  const diluted = basis !== 'issued'
  const story = rounds.filter((round) => !round.archived_at).toReversed()
  return (
    <QueryView query={capital} failure="The cap table could not be loaded.">
      {(data) => (
        <>
          <KeyFigures capital={data} rounds={story} />
          <Section
            title="Ownership"
            actions={
              <>
                <GroupingControl value={groupBy} onValueChange={setGroupBy} />
                <SegmentedControl
                  label="Counted"
                  value={basis}
                  onValueChange={onBasisChange}
                  options={[
                    { value: 'issued', label: 'Issued' },
                    { value: 'diluted', label: 'Fully diluted' },
                    { value: 'converted', label: 'With SAFEs' },
                  ]}
                />
              </>
            }
          >
            <OwnershipChart
              label={diluted ? 'fully diluted' : 'issued'}
              unit={diluted ? 'securities' : 'shares'}
              total={diluted ? data.table.fullyDilutedShares : data.table.issuedShares}
              slices={(diluted ? dilutedSlices : issuedSlices)(data, groupBy)}
              onOpen={onOpen}
            />
          </Section>
          <Section title="Rounds">
            <RoundsTimeline rounds={story} onOpen={() => navigate('rounds')} />
            <RoundsTable
              rounds={query.data && story}
              query={query}
              onOpen={() => navigate('rounds')}
              empty={
                <EmptyHint
                  icon={Layers}
                  title="No rounds yet"
                  hint="How the company was financed."
                />
              }
            />
          </Section>
          <Section
            title="Latest transactions"
            actions={
              <Button variant="ghost" size="sm" onClick={() => navigate('history/ledger')}>
                Ledger <ArrowRight />
              </Button>
            }
          >
            <LatestTransactions named={[...data.shareholders, ...data.shareClasses, ...rounds]} />
          </Section>
        </>
      )}
    </QueryView>
  )
}
