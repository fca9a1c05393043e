/*
 * Ranks settled campaigns by open rate and shows them as a table, with medal cards for the top
 * three. The ranking happens inside the QueryView callback, and the cards, the streak sentence and
 * the table rows all read that one ranked list, so they agree on who comes first. The cards and
 * the sentence appear only where opens are counted, while the table is drawn either way. Pressing
 * a row opens that campaign in the frame.
 */
import { Medal } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import {
  count,
  figureColumn,
  NothingSettled,
  nameColumn,
  RateBadge,
  share,
  useCountsOpens,
} from '../parts/pieces.tsx'
import { type CampaignResult, strongStreak } from './campaignRules.ts'

/**
 * The place travels on the row itself, so it still tells the rank by opens when the reader sorts
 * the table by another column. An open rate of 0 shows as a dash instead of a badge.
 */
const columns: Column<CampaignResult & { place: number }>[] = [
  { id: 'place', header: '#', width: 60, sort: ({ place }) => place, cell: ({ place }) => place },
  nameColumn('Campaign'),
  {
    id: 'channel',
    header: 'Channel',
    width: 90,
    sort: ({ channel }) => channel,
    cell: ({ channel }) => channel,
  },
  figureColumn('sent', 'Sent', 90),
  figureColumn('openRate', 'Opened', 100, (openRate) =>
    openRate ? <RateBadge rate={openRate} good={40} fair={10} /> : '—',
  ),
  figureColumn('clickRate', 'Clicked', 100, share),
  figureColumn('bounceRate', 'Bounced', 100, share),
]
/**
 * Indexed by place from 0, so this needs as many entries as the cards that are cut from the
 * ranking below.
 */
const medals = ['text-warning', 'text-muted-foreground', 'text-chart-5']

/** Which campaigns were opened most. */
export default function Leaderboard() {
  const query = useSettledResults()
  const { open } = useFrame()
  const countsOpens = useCountsOpens()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        // Sorts a copy, because sort works in place and the array belongs to the query. Equal open
        // rates give a difference of 0, which lets the click rate decide: 40% opened with 5%
        // clicked goes before 40% with 3%. Places are numbered after the sort and never shared,
        // even on a full tie.
        const ranked = [...results]
          .sort((a, b) => b.openRate - a.openRate || b.clickRate - a.clickRate)
          .map((campaign, place) => ({ ...campaign, place: place + 1 }))
        // Needs the ranked order, so it comes after the sort. A streak of 1 would make no sentence
        // about several campaigns, hence the check for more than 1 below.
        const streak = strongStreak(ranked)
        return (
          <>
            {countsOpens && (
              <ol className="grid grid-cols-1 gap-3 @lg/view:grid-cols-3">
                {ranked.slice(0, 3).map(({ id, name, openRate, clickRate, sent }, place) => (
                  <li key={id}>
                    <Card className="flex items-center gap-3">
                      <Medal
                        aria-label={`Place ${place + 1}`}
                        className={`size-6 shrink-0 ${medals[place]}`}
                      />
                      <div className="min-w-0">
                        <p className="truncate font-medium">{name}</p>
                        <p className="text-muted-foreground text-xs">{count(sent)} sent</p>
                      </div>
                      <p className="ml-auto whitespace-nowrap text-right font-semibold text-lg tabular-nums">
                        {openRate ? `${openRate}%` : `${clickRate}%`}
                        <span className="block font-normal text-muted-foreground text-xs">
                          {openRate ? 'Open Rate' : 'Click Rate'}
                        </span>
                      </p>
                    </Card>
                  </li>
                ))}
              </ol>
            )}
            {countsOpens && streak > 1 && (
              <p className="text-muted-foreground">
                The best {counted(streak, 'campaign')} all did well.
              </p>
            )}
            <DataTable
              label="Campaigns by how many opened them"
              columns={columns}
              rows={ranked}
              rowId={({ id }) => id}
              onOpen={({ id }) => open(`campaign/${id}`)}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}
