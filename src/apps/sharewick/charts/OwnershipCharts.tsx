import { ChartPie } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { HoldingSheet } from '../captable/HoldingSheet.tsx'
import { useCapTable } from '../captable/useCapTable.ts'
import { GroupingControl } from './GroupingControl.tsx'
import { OwnershipChart } from './OwnershipChart.tsx'
import { sliceColor } from './sliceColor.ts'
import { dilutedSlices, type Grouping, issuedSlices, type Slice } from './slices.ts'

/** Who owns the company today, beside who will when every right to shares is used. */
export default function OwnershipCharts() {
  const [groupBy, setGroupBy] = useState<Grouping>('holder')
  const [asConverted, setAsConverted] = useState(false)
  const [openId, setOpenId] = useState<string>()
  const capital = useCapTable(asConverted)
  return (
    <div className="flex flex-col gap-5">
      <Toolbar>
        <GroupingControl value={groupBy} onValueChange={setGroupBy} />
        <Switch
          label="SAFEs as converted"
          checked={asConverted}
          onCheckedChange={setAsConverted}
          className="ml-2"
        />
      </Toolbar>
      <QueryView
        query={capital}
        failure="The cap table could not be loaded."
        isEmpty={({ table }) => table.fullyDilutedShares === 0}
        empty={
          <EmptyState
            icon={ChartPie}
            title="Nothing to draw yet"
            description="The charts show who owns the company once there are holders."
          />
        }
      >
        {(data) => {
          const issued = issuedSlices(data, groupBy)
          const diluted = dilutedSlices(data, groupBy)
          // One colour for one holder in both charts.
          const ids = [...new Set([...diluted, ...issued].map(({ id }) => id))]
          const colorOf = (slice: Slice) => sliceColor(slice, ids.indexOf(slice.id))
          return (
            <div className="grid gap-4 lg:grid-cols-2">
              <Card>
                <OwnershipChart
                  label="issued"
                  unit="shares"
                  total={data.table.issuedShares}
                  slices={issued}
                  colorOf={colorOf}
                  onOpen={setOpenId}
                />
              </Card>
              <Card>
                <OwnershipChart
                  label="fully diluted"
                  unit="securities"
                  total={data.table.fullyDilutedShares}
                  slices={diluted}
                  colorOf={colorOf}
                  onOpen={setOpenId}
                />
              </Card>
              <HoldingSheet rowId={openId} capital={data} onClose={() => setOpenId(undefined)} />
            </div>
          )
        }}
      </QueryView>
    </div>
  )
}
