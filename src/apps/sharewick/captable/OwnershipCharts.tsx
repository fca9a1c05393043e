import { ChartPie } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { GroupingControl } from '../charts/GroupingControl.tsx'
import { OwnershipChart } from '../charts/OwnershipChart.tsx'
import { sliceColor } from '../charts/sliceColor.ts'
import { dilutedSlices, type Grouping, issuedSlices, type Slice } from '../charts/slices.ts'
import { type Capital, hasNoHolders, useCapTable } from '../parts/useCapTable.ts'
import { AsConvertedSwitch } from './AsConvertedSwitch.tsx'
import { HoldingSheet } from './HoldingSheet.tsx'
import { UncountedSafes } from './UncountedSafes.tsx'

/** Who owns the company today, beside who will when every right to shares is used. */
export default function OwnershipCharts() {
  const [groupBy, setGroupBy] = useState<Grouping>('holder')
  const [asConverted, setAsConverted] = useState(false)
  const [openId, setOpenId] = useState<string>()
  const capital = useCapTable(asConverted)
  return (
    <>
      <Toolbar>
        <GroupingControl value={groupBy} onValueChange={setGroupBy} />
        <AsConvertedSwitch
          capital={capital.data}
          checked={asConverted}
          onCheckedChange={setAsConverted}
        />
      </Toolbar>
      <QueryView
        query={capital}
        failure="The cap table could not be loaded."
        isEmpty={hasNoHolders}
        empty={
          <EmptyState
            icon={ChartPie}
            title="Nothing to draw yet"
            description="The charts show who owns the company once there are holders."
          />
        }
      >
        {(data) => (
          <>
            {asConverted && <UncountedSafes capital={data} />}
            <BothCharts capital={data} groupBy={groupBy} onOpen={setOpenId} />
            <HoldingSheet rowId={openId} capital={data} onClose={() => setOpenId(undefined)} />
          </>
        )}
      </QueryView>
    </>
  )
}

interface BothChartsProps {
  capital: Capital
  groupBy: Grouping
  onOpen: (rowId: string) => void
}

function BothCharts({ capital, groupBy, onOpen }: BothChartsProps) {
  const { table, issuedOnly } = capital
  const issued = issuedSlices(capital, groupBy)
  const diluted = issuedOnly ? [] : dilutedSlices(capital, groupBy)
  // One colour for one holder in both charts.
  const ids = [...new Set([...diluted, ...issued].map(({ id }) => id))]
  const colorOf = (slice: Slice) => sliceColor(slice, ids.indexOf(slice.id))
  return (
    <div className="grid grid-cols-1 gap-4 lg:auto-cols-fr lg:grid-flow-col lg:grid-cols-none">
      <Card>
        <OwnershipChart
          label="issued"
          unit="shares"
          total={table.issuedShares}
          slices={issued}
          colorOf={colorOf}
          onOpen={onOpen}
        />
      </Card>
      {!issuedOnly && (
        <Card>
          <OwnershipChart
            label="fully diluted"
            unit="securities"
            total={table.fullyDilutedShares}
            slices={diluted}
            colorOf={colorOf}
            onOpen={onOpen}
          />
        </Card>
      )}
    </div>
  )
}
