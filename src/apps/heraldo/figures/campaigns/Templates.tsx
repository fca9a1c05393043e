/*
 * Groups settled campaigns by the template they began with, and rates each group by its opens and
 * clicks. Template names come from a separate query and are matched by id while the rows are
 * built. The rows are sorted by score before the proven ones are picked, because the advice takes
 * the best and the worst from the two ends of that list.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { adviceOf } from '#lib/advice.ts'
import { sendRates, sumCounts } from '#lib/marketing/rates.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import { figureColumn, NothingSettled, nameColumn, RateBadge, share } from '../parts/pieces.tsx'

/**
 * Reads only ids and names, under a key of its own within the templates' key. The read is held
 * back until the workspace is known.
 */
const namesOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-templates', workspaceId ?? null, 'names'],
    tables: ['heraldo_templates'],
    enabled: Boolean(workspaceId),
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_templates')
          .select('id, name')
          .eq('workspace_id', workspaceId ?? '')
          .limit(1000),
      ) ?? [],
  })

/**
 * A row stands for a group of campaigns, not for a stored template, so templates that no settled
 * campaign used do not appear.
 */
interface Template {
  id: string
  name: string
  campaigns: number
  sent: number
  openRate: number
  clickRate: number
  /** From 0 to 100: opens and clicks against what is good for both. */
  score: number
}

/**
 * The score is no percentage, hence the empty unit. Its lower mark of 40 is also the score below
 * which the worst template draws a warning, so the two should move together.
 */
const columns: Column<Template>[] = [
  nameColumn('Template'),
  figureColumn('score', 'Score', 80, (score) => (
    <RateBadge rate={score} good={70} fair={40} unit="" />
  )),
  figureColumn('campaigns', 'Campaigns', 110),
  figureColumn('sent', 'Sent', 90),
  figureColumn('openRate', 'Opened', 90, share),
  figureColumn('clickRate', 'Clicked', 90, share),
]

/** How campaigns do that began with the same template. */
export default function Templates() {
  const { workspaceId } = useMarketing()
  const query = useSettledResults()
  const { data: names } = useQuery(namesOf(workspaceId))
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        // Campaigns without a template share one group, whose row is named as written from
        // scratch.
        const groups = Map.groupBy(results, ({ template_id }) => template_id ?? '')
        const rows = [...groups]
          .map(([id, own]): Template => {
            // Rates come from the summed counts, not from an average of rates, so a large campaign
            // weighs more than a small one. In the score, 30% opened and 5% clicked give 45 + 25 =
            // 70, just enough for a good badge; 50% and 10% would give 125 and are capped at 100.
            const { openRate, clickRate } = sendRates(sumCounts(own))
            return {
              id,
              name:
                names?.find((template) => template.id === id)?.name ??
                (id ? 'A template that was deleted' : 'Written from scratch'),
              campaigns: own.length,
              sent: sumCounts(own).sent,
              openRate,
              clickRate,
              score: Math.min(100, Math.round(openRate * 1.5 + clickRate * 5)),
            }
          })
          .sort((a, b) => b.score - a.score)
        // Takes two campaigns and 200 mails to count as proven, so one lucky sending cannot lead
        // the advice. The table still lists every group. Filtering keeps the order by score.
        const proven = rows.filter(({ campaigns, sent }) => campaigns >= 2 && sent >= 200)
        const [best] = proven
        // With a single proven template this is the same row as the best, which is why the advice
        // compares only when there is more than one.
        const worst = proven.at(-1)
        return (
          <>
            <AdviceList
              advice={adviceOf([
                [
                  proven.length > 1,
                  'success',
                  undefined,
                  `“${best?.name}” does best, with ${best?.openRate}% opened and ${best?.clickRate}% clicked.`,
                ],
                [
                  proven.length > 1 && (worst?.score ?? 0) < 40,
                  'warning',
                  undefined,
                  `“${worst?.name}” does worst. Compare it with the best one.`,
                ],
                [
                  proven.length <= 1,
                  'info',
                  undefined,
                  'A few more campaigns are needed before templates can be compared.',
                ],
              ])}
            />
            <DataTable
              label="Templates"
              columns={columns}
              rows={rows}
              rowId={({ id }) => id}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}
