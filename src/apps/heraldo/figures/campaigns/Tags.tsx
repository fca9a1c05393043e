/*
 * Shows a table of how mail does with the readers of each tag, best score first. AudienceView
 * hands over the tags and mails once they are there, and tagStats turns them into the rows. Rates
 * for opens and clicks come with their difference from a comparison value that tagStats supplies.
 */
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { Ring } from '#core/ui/Ring.tsx'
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
    // Readers without a tag form a row of their own with no tag name. The row id below needs a
    // fallback for the same reason.
    cell: ({ tag }) => tag ?? '(Untagged)',
  },
  {
    id: 'score',
    header: 'Score',
    width: 70,
    sort: ({ score }) => score,
    // Scores run from 0 to 100 and the ring takes a fraction, so 70 fills 0.7 of it.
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
    // Tags whose readers got no mail show a dash, since a rate of nothing sent would read as 0%
    // opened. Clicks follow the same rule.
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
      {({ tags, mails }) => (
        <DataTable
          label="Tags"
          columns={columns}
          rows={tagStats(tags, mails)}
          rowId={({ tag }) => tag ?? ''}
          defaultSort={{ column: 'score', direction: 'desc' }}
          fill
          empty={<p>No tags yet</p>}
        />
      )}
    </AudienceView>
  )
}
