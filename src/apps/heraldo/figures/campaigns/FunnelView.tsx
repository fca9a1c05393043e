/*
 * Shows the funnel of all settled campaigns added together, or of a single one once its row is
 * pressed. The same stage function serves the drawing and the percentages in the table, so the two
 * agree. The advice follows whichever counts are on show.
 */
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Funnel } from '#core/ui/Funnel.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { sumCounts } from '#lib/marketing/rates.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import { count, NothingSettled, nameColumn, useCountsOpens } from '../parts/pieces.tsx'
import { type CampaignResult, funnelInsights, funnelStages } from './campaignRules.ts'

/**
 * The keys stand in the order of the funnel's stages, because each cell finds its percentage by
 * its position. Sent is at place 0, which is falsy, so it shows a bare count.
 */
const columns: Column<CampaignResult>[] = [
  nameColumn('Campaign'),
  ...(['sent', 'delivered', 'opened', 'clicked'] as const).map(
    (key, place): Column<CampaignResult> => ({
      id: key,
      header: key.charAt(0).toUpperCase() + key.slice(1),
      width: 130,
      align: 'right',
      // Sorts by the count, not by the percentage behind it.
      sort: (campaign) => campaign[key],
      cell: (campaign) =>
        `${count(campaign[key])}${place ? ` · ${funnelStages(campaign)[place]?.pct}%` : ''}`,
    }),
  ),
]

/** How mails pass from sent to clicked: of all campaigns together, and of the one that is pressed. */
export default function FunnelView() {
  const query = useSettledResults()
  const countsOpens = useCountsOpens()
  // Holds the row itself. Pressing the same row again is noticed by identity and brings back all
  // campaigns.
  const [chosen, setChosen] = useState<CampaignResult>()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        const counts = chosen ?? sumCounts(results)
        return (
          <>
            <AdviceList advice={funnelInsights(counts, countsOpens)} />
            <div className="grid grid-cols-1 items-start gap-4 @2xl/view:grid-cols-[20rem_1fr]">
              <Card>
                <h2 className="mb-3 truncate font-medium">{chosen?.name ?? 'All campaigns'}</h2>
                <Funnel stages={funnelStages(counts)} />
              </Card>
              <DataTable
                label="Campaigns"
                columns={columns}
                rows={results}
                rowId={({ id }) => id}
                onOpen={(campaign) => setChosen(campaign === chosen ? undefined : campaign)}
                empty={null}
              />
            </div>
          </>
        )
      }}
    </QueryView>
  )
}
