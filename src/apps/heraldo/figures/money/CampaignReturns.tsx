/*
 * Shows what campaigns earned against their cost, once as a table by campaign and once grouped by
 * channel and type. Both views get their campaigns and the money format from `ReturnsView`, which
 * deals with loading, the currency and the empty case. They share the `Totals` at the top, and
 * sums go through `sumReturns`, so a group and the whole are worked out by the same rule. A null
 * cost or return is shown as a dash, never as zero.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { percent } from '#lib/marketing/rates.ts'
import { BarList, count, figureColumn, nameColumn } from '../parts/pieces.tsx'
import { ReturnsView } from './ReturnsView.tsx'
import { type CampaignReturn, sumReturns } from './returns.ts'

/** How well something paid off. Without a cost nobody knows. */
function Return({ roi }: { roi: number | null }) {
  // Must come before the tones are chosen: null >= 0 is true in JavaScript, so an unknown return
  // would pass for a weak one.
  if (roi === null) return '—'
  // 0% means that the cost was just earned back. Earning 300 for a cost of 100 is 200% and
  // primary; success starts at 500%, and below zero money was lost.
  return (
    <Badge
      tone={roi >= 500 ? 'success' : roi >= 100 ? 'primary' : roi >= 0 ? 'warning' : 'destructive'}
    >
      {count(roi)}%
    </Badge>
  )
}

function Totals({
  campaigns,
  money,
}: {
  /**
   * Must not be empty, since the average divides by its length. `ReturnsView` sees to that by
   * calling its children only when some campaign has revenue.
   */
  campaigns: CampaignReturn[]
  money: (amount: number) => string
}) {
  const { open } = useFrame()
  // One campaign without a cost makes the total cost and return null, as a partial cost would make
  // the return look too good. The notice then explains the dashes.
  const all = sumReturns(campaigns)
  return (
    <>
      {all.cost === null && (
        <Notice
          actions={
            <Button variant="ghost" size="sm" onClick={() => open('settings/figures')}>
              Add it
            </Button>
          }
        >
          What a mail costs isn’t known in this currency, so no return is worked out.
        </Notice>
      )}
      <FigureRow>
        <Figure
          label="Earned"
          value={money(all.revenue)}
          detail={`${money(all.revenue / campaigns.length)} a campaign`}
        />
        <Figure label="Cost" value={all.cost === null ? '—' : money(all.cost)} />
        <Figure label="Return" value={all.roi === null ? '—' : `${count(all.roi)}%`} />
      </FigureRow>
    </>
  )
}

const columnsWith = (money: (amount: number) => string): Column<CampaignReturn>[] => {
  // No clicks would mean dividing by zero, so that gives a dash as well. A cost of 12 for 48
  // clicks is 0.25 a click.
  const per = (cost: number | null, part: number) =>
    cost === null || part === 0 ? '—' : money(cost / part)
  return [
    nameColumn('Campaign'),
    figureColumn('revenue', 'Earned', 130, (revenue) => money(revenue)),
    figureColumn('purchases', 'Purchases', 110),
    figureColumn('cost', 'Cost', 110, (cost) => (cost === null ? '—' : money(cost))),
    {
      id: 'click',
      header: 'Cost of a click',
      width: 130,
      align: 'right',
      // Reads two fields of the row, which is why this column is written out instead of made by
      // `figureColumn`.
      cell: ({ cost, clicked }) => per(cost, clicked),
    },
    figureColumn('roi', 'Return', 110, (roi) => <Return roi={roi} />),
  ]
}

/** What each campaign earned against its cost. */
export default function CampaignReturns() {
  const { open } = useFrame()
  return (
    <ReturnsView>
      {({ campaigns, money }) => (
        <>
          <Totals campaigns={campaigns} money={money} />
          <DataTable
            label="Campaigns by what they earned"
            columns={columnsWith(money)}
            rows={campaigns}
            rowId={({ id }) => id}
            defaultSort={{ column: 'revenue', direction: 'desc' }}
            onOpen={({ id }) => open(`campaign/${id}`)}
            empty={null}
          />
        </>
      )}
    </ReturnsView>
  )
}

/** The same by channel and by kind of campaign. */
export function ChannelReturns() {
  return (
    <ReturnsView>
      {({ campaigns, money }) => {
        // The sum over all channels, needed as the base for each channel's share of the earnings.
        const all = sumReturns(campaigns)
        // Groups stand in the order in which their type first appears among the campaigns.
        const types = [...Map.groupBy(campaigns, ({ type }) => type)]
        return (
          <>
            <Totals campaigns={campaigns} money={money} />
            <ul className="grid grid-cols-1 gap-3 @lg/view:grid-cols-2">
              {[...Map.groupBy(campaigns, ({ channel }) => channel)].map(([channel, own]) => {
                // Cost is judged within the channel, so one channel can show a return while
                // another, and the totals, cannot.
                const { revenue, roi, sent } = sumReturns(own)
                return (
                  <li key={channel}>
                    <Card>
                      <p className="flex justify-between gap-3">
                        <span className="font-medium capitalize">{channel}</span>
                        <Return roi={roi} />
                      </p>
                      <p className="my-1 font-semibold text-xl tabular-nums">{money(revenue)}</p>
                      <p className="text-muted-foreground text-xs">
                        {count(sent)} sent · {percent(revenue, all.revenue)}% of all that was earned
                      </p>
                    </Card>
                  </li>
                )
              })}
            </ul>
            <BarList
              title="By kind of campaign"
              items={types.map(([type, own]) => {
                const { revenue } = sumReturns(own)
                return {
                  id: type,
                  label: <span className="capitalize">{type}</span>,
                  value: revenue,
                  text: `${money(revenue)} · ${counted(own.length, 'campaign')}`,
                }
              })}
            />
          </>
        )
      }}
    </ReturnsView>
  )
}
