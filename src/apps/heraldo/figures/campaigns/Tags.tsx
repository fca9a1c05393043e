import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { Change, figureColumn, share } from '../parts/pieces.tsx'
import { AudienceView } from '../readers/AudienceView.tsx'
import { tagStats } from '../readers/readerRules.ts'

type Tag = ReturnType<typeof tagStats>[number]

const columns: Column<Tag>[] = [
  {
    id: 'tag',
    header: 'Tag',
    minWidth: 160,
    sort: ({ tag }) => tag,
    cell: ({ tag }) => tag ?? '(Untagged)',
  },
  {
    id: 'score',
    header: 'Score',
    width: 70,
    sort: ({ score }) => score,
    cell: ({ score }) => (
      <Ring label={`${score} of 100`} fraction={score / 100} color={scoreColor(score)}>
        {score}
      </Ring>
    ),
  },
  figureColumn('readers', 'Readers', 90),
  figureColumn('sends', 'Got', 90),
  {
    id: 'open',
    header: 'Opened',
    width: 130,
    align: 'right',
    sort: ({ openRate }) => openRate,
    cell: ({ openRate, vsOpen, sends }) =>
      sends ? (
        <>
          {openRate}% <Change value={vsOpen} />
        </>
      ) : (
        '—'
      ),
  },
  {
    id: 'click',
    header: 'Clicked',
    width: 130,
    align: 'right',
    sort: ({ clickRate }) => clickRate,
    cell: ({ clickRate, vsClick, sends }) =>
      sends ? (
        <>
          {clickRate}% <Change value={vsClick} />
        </>
      ) : (
        '—'
      ),
  },
  figureColumn('bounceRate', 'Bounced', 90, share),
  figureColumn('unsubRate', 'Left', 80, share),
]

/** How mail does with the readers of each tag. */
export default function Tags() {
  const { query } = useAudienceFigures()
  return (
    <AudienceView query={query}>
      {({ tags, stages }) => {
        // Whoever has two tags stands in both rows, and counts once in the average.
        const once =
          sum(stages.map(({ count }) => count)) > 0 ? tags.filter(({ sends }) => sends > 0) : []
        const all = sum(once.map(({ sends }) => sends))
        const average = {
          openRate: percent(sum(once.map(({ opens }) => opens)), all),
          clickRate: percent(sum(once.map(({ clicks }) => clicks)), all),
        }
        return (
          <DataTable
            label="Tags"
            columns={columns}
            rows={tagStats(tags, average)}
            rowId={({ tag }) => tag ?? ''}
            defaultSort={{ column: 'score', direction: 'desc' }}
            fill
            empty={<p>No tags yet</p>}
          />
        )
      }}
    </AudienceView>
  )
}
