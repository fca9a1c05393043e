/*
 * Scores a handful of chosen campaigns against each other, as advice, a radar and a table. The
 * choice is held as ids, which are looked up in the settled results and handed to scoreMatrix on
 * each render, and its rows feed all three displays. Without counted opens, or with fewer than two
 * campaigns found, a sentence takes the place of the scores, while the campaign choice stays in
 * view so that it can be changed.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Radar } from '#core/ui/Radar.tsx'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import { count, NothingSettled, useCountsOpens } from '../parts/pieces.tsx'
import { CampaignChoice } from './CampaignChoice.tsx'
import { matrixInsights, scoreMatrix } from './campaignRules.ts'

/**
 * Taken from what scoreMatrix returns, so the columns follow its shape without a second
 * declaration.
 */
type Scored = ReturnType<typeof scoreMatrix>[number]

/**
 * The rate cells add their own percent sign, while sorting works on the bare numbers; sorted as
 * text, 9% would land above 10%.
 */
const columns: Column<Scored>[] = [
  {
    id: 'name',
    header: 'Campaign',
    minWidth: 180,
    cell: ({ name }) => name,
    sort: ({ name }) => name,
  },
  {
    id: 'overall',
    header: 'Score',
    width: 80,
    align: 'right',
    cell: ({ overall }) => <Badge tone="primary">{overall}</Badge>,
    sort: ({ overall }) => overall,
  },
  {
    id: 'sent',
    header: 'Sent',
    width: 90,
    align: 'right',
    cell: ({ sent }) => count(sent),
    sort: ({ sent }) => sent,
  },
  {
    id: 'open',
    header: 'Opened, of sent',
    width: 140,
    align: 'right',
    cell: ({ openRate }) => `${openRate}%`,
    sort: ({ openRate }) => openRate,
  },
  {
    id: 'delivery',
    header: 'Delivered',
    width: 100,
    align: 'right',
    cell: ({ deliveryRate }) => `${deliveryRate}%`,
    sort: ({ deliveryRate }) => deliveryRate,
  },
]

/**
 * The order matters: the radar's values are listed below as reach, engagement, delivery,
 * clickthrough, and are matched to these labels by position. Moving one without the other would
 * put a score under the wrong label. Each axis ends at 100.
 */
const axes = ['Reach', 'Engagement', 'Delivery', 'CTR'].map((label) => ({ label, most: 100 }))

/** Chosen campaigns scored against each other. */
export default function Matrix() {
  const query = useSettledResults()
  const countsOpens = useCountsOpens()
  // Stays undefined until the reader chooses, which is different from an empty list: a reader who
  // clears every campaign keeps an empty choice and does not get the default back.
  const [picked, setPicked] = useState<string[]>()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        // Until a choice is made, the first three results stand in, in the order the query gives
        // them.
        const ids = picked ?? results.slice(0, 3).map(({ id }) => id)
        // Keeps the order of the ids. An id that no longer has a result becomes an empty array,
        // which flatMap drops, so scoreMatrix gets only campaigns that exist.
        const scored = scoreMatrix(
          ids.flatMap((id) => results.find((result) => result.id === id) ?? []),
        )
        return (
          <>
            <CampaignChoice results={results} chosen={ids} onChange={setPicked} />
            {!countsOpens ? (
              <p className="text-muted-foreground">
                Campaigns are scored by what their readers open and press, which is not counted
                here.
              </p>
            ) : scored.length < 2 ? (
              <p className="text-muted-foreground">Choose a second campaign to score them.</p>
            ) : (
              <>
                <AdviceList advice={matrixInsights(scored)} />
                <div className="grid grid-cols-1 items-start gap-4 @2xl/view:grid-cols-[20rem_1fr]">
                  <Card>
                    <Radar
                      label="Campaigns against each other"
                      axes={axes}
                      shapes={scored.map(({ name, scores }) => ({
                        name,
                        values: [
                          scores.reach,
                          scores.engagement,
                          scores.delivery,
                          scores.clickthrough,
                        ],
                      }))}
                    />
                  </Card>
                  <DataTable
                    label="Scored campaigns"
                    columns={columns}
                    rows={scored}
                    rowId={({ id }) => id}
                    defaultSort={{ column: 'overall', direction: 'desc' }}
                    empty={null}
                  />
                </div>
              </>
            )}
          </>
        )
      }}
    </QueryView>
  )
}
