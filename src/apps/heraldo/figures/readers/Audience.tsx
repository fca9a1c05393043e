/*
 * Shows the summary of the audience: a row of figures, then bar lists of sources, grades and tags.
 * Two independent reads feed it. The counted audience goes through AudienceView, which calls the
 * render function once there are figures, while the joins of the last 90 days come from joinedOf
 * and start as an empty list. Growth uses joinedOf too, with a period of its own.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { BarList, count } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { lifecycle, sourceLabel } from './readerRules.ts'

/**
 * The key carries the workspace and the number of days, so the 90 days asked for here and the 30
 * that Growth starts with are cached apart. A missing workspace becomes null in the key and
 * switches the query off through enabled.
 */
export const joinedOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['heraldo-joined', workspaceId ?? null, days],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('heraldo_joined', { p_workspace_id: workspaceId ?? '', p_days: days }),
  })

/**
 * Fixes the order of the bars. A grade that the counted scores lack is drawn with 0, so the list
 * keeps its five rows.
 */
const grades = ['A', 'B', 'C', 'D', 'F']

/** The list at a glance: how many there are, how they came, and how they read. */
export default function Audience() {
  const { workspaceId } = useMarketing()
  const { query, isJudged } = useAudienceFigures()
  // The 90 has to agree with the sentence under the lists, which names the same number of days in
  // plain text.
  const { data: joined = [] } = useQuery(joinedOf(workspaceId, 90))
  return (
    <AudienceView query={query}>
      {({ stages, grades: scores, tags }) => {
        // Readers are those still on the list: with a total of 120 of whom 20 left, the figure
        // shows 100.
        const { total, left, retention } = lifecycle(stages)
        return (
          <>
            <FigureRow>
              <Figure label="Readers" value={count(total - left)} />
              <Figure label="Kept" value={`${retention}%`} detail="Of all who ever joined" />
              <Figure
                label="Average score"
                value={isJudged ? scores.average : '—'}
                detail={isJudged ? undefined : 'Nobody was judged yet'}
              />
              <Figure
                label="Read on several devices"
                value={
                  scores.any_device ? `${percent(scores.several_devices, scores.any_device)}%` : '—'
                }
              />
            </FigureRow>
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-3">
              <BarList
                title="How they joined"
                items={joined.map((each) => ({
                  id: each.source,
                  label: sourceLabel(each.source),
                  value: each.count,
                }))}
              />
              <BarList
                title="How they read"
                items={grades.map((grade) => ({
                  id: grade,
                  label: `Grade ${grade}`,
                  value: scores.grades?.[grade] ?? 0,
                }))}
              />
              <BarList
                title="Tags"
                items={tags
                  .filter(({ tag }) => tag)
                  .slice(0, 6)
                  .map(({ tag, readers }) => ({ id: tag ?? '', label: tag, value: readers }))}
              />
            </div>
            {sum(joined.map((each) => each.count)) === 0 && (
              <p className="text-muted-foreground text-xs">Nobody joined in the last 90 days.</p>
            )}
          </>
        )
      }}
    </AudienceView>
  )
}
