/*
 * Shows the tests of subject lines, either all of a workspace with a summary or those of one
 * campaign. Both views read through testsOf, which loads tests with their variants and adds the
 * verdict of judgeTest to each, and both draw them with TestCard. They also subscribe to live rows
 * of the tests table for the workspace. A running test can be ended early from its card by those
 * who may edit.
 */
import { useQuery } from '@tanstack/react-query'
import { Crown, FlaskConical } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Gauge } from '#core/ui/Gauge.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { capitalize } from '#lib/text.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { count } from '../parts/pieces.tsx'
import { abTestInsights, judgeTest, summariseTests, winnerOf } from './testRules.ts'

/**
 * Reads up to 200 tests, newest first, with their variants nested in each row. Leaving out the
 * campaign id reads those of the whole workspace.
 */
async function readTests(workspaceId: string, campaignId?: string) {
  const tests = supabase
    .from('heraldo_ab_tests')
    .select('*, heraldo_ab_variants(*)')
    .eq('workspace_id', workspaceId)
    .order('created_at', { ascending: false })
    .limit(200)
  // The query is sent only when awaited, so the campaign filter can still be added after the
  // limit, and the limit then counts that campaign's tests alone.
  const rows = dataOf(await (campaignId ? tests.eq('campaign_id', campaignId) : tests)) ?? []
  return rows.map(({ heraldo_ab_variants, ...test }) => {
    // The order by label must be settled before judging, because confidence and lift compare the
    // first two variants. It also keeps the lines in the same order on the card.
    const variants = heraldo_ab_variants.sort((a, b) =>
      a.variant_label.localeCompare(b.variant_label),
    )
    // The verdict is spread last, so its fields win over any of the same name in the stored row.
    return { ...test, variants, ...judgeTest(variants) }
  })
}
type TestRow = Awaited<ReturnType<typeof readTests>>[number]

/**
 * The campaign id is part of the key, with null for the whole workspace, so the two readings are
 * cached apart. Other views that ask for the whole workspace share its entry. The send jobs are
 * listed as a table too, although the read does not select from them.
 */
export const testsOf = (workspaceId: string | undefined, campaignId?: string) =>
  tableQuery({
    key: ['heraldo-ab-analytics', workspaceId ?? null, campaignId ?? null],
    tables: ['heraldo_ab_tests', 'heraldo_ab_variants', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () => readTests(workspaceId ?? '', campaignId),
  })

/**
 * A status that is not listed here gets no tone, and the badge falls back on its own default.
 */
const tones: Record<string, Tone> = {
  running: 'primary',
  completed: 'success',
  paused: 'warning',
  draft: 'neutral',
}

/**
 * Ends a test through a database function instead of changing rows from here. The changed tables
 * are the same three that testsOf names.
 */
export const endTest = (id: string) =>
  write({
    run: () => callDatabase('heraldo_end_test', { p_test_id: id }),
    changes: ['heraldo_ab_tests', 'heraldo_ab_variants', 'heraldo_send_jobs'],
    // The function's answer is shown as it is; when it gives null, the test had already ended, and
    // the reader is told so.
    success: (said) => said ?? 'This test has ended already.',
  })

/** Every test of subject lines, with how sure its result is. */
export default function Tests() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  const query = useQuery(testsOf(workspaceId))
  useLiveRows(['heraldo_ab_tests'], 'workspace_id', workspaceId)
  return (
    <QueryView
      query={query}
      empty={
        <EmptyState
          icon={FlaskConical}
          title="No subject lines tried yet"
          description="Open a draft, switch on its test, and write a second subject line. The better one goes to everybody else."
          actionLabel="Open campaigns"
          onAction={() => open('campaigns')}
        />
      }
    >
      {(tests) => {
        // Averages and the share of sure results are shown only once a test is completed. Before
        // that they are dashes, as a 0% would look like a finding.
        const summary = summariseTests(tests)
        return (
          <>
            <FigureRow>
              <Figure
                label="Tests"
                value={summary.total}
                detail={`${summary.completed} completed`}
              />
              <Figure
                label="Sure of their result"
                value={summary.completed ? `${summary.significantRate}%` : '—'}
              />
              <Figure
                label="Average confidence"
                value={summary.completed ? `${summary.confidence}%` : '—'}
              />
              <Figure
                label="Average lift"
                value={summary.completed ? `${summary.lift}%` : '—'}
                detail="Of opens"
              />
            </FigureRow>
            <AdviceList advice={abTestInsights(summary)} />
            {tests.map((test) => (
              <TestCard key={test.id} test={test} />
            ))}
          </>
        )
      }}
    </QueryView>
  )
}

/** The tests of one campaign, beside its figures. */
export function CampaignTests({ campaignId }: { campaignId: string }) {
  const { workspaceId } = useMarketing()
  // Falls back to an empty list while loading or after a failure, so the campaign's page shows
  // nothing here instead of a spinner or an error.
  const { data = [] } = useQuery(testsOf(workspaceId, campaignId))
  useLiveRows(['heraldo_ab_tests'], 'workspace_id', workspaceId)
  return data.map((test) => <TestCard key={test.id} test={test} />)
}

function TestCard({ test }: { test: TestRow }) {
  const { canEdit } = useMarketing()
  // The bars are drawn against the best open rate, not against 100%, so that small rates can still
  // be told apart: 20% and 30% fill two thirds and the whole. The floor of 1 avoids dividing by
  // zero when nothing was opened yet.
  const top = Math.max(1, ...test.variants.map(({ opens, sends }) => percent(opens, sends)))
  const ends = test.ends_at && writeMoment(test.ends_at)
  const isRunning = test.status === 'running'
  // The chosen variant is the one marked in the stored rows, and the card names it as what
  // everybody else got. The winner below is worked out from the counts, so the two can differ, for
  // instance when opens come in after the choice.
  const chosen = test.variants.find(({ is_chosen }) => is_chosen)
  // A running test has no winner yet, so no line gets the crown or the success colour while counts
  // still move. Afterwards the test's own criterion decides, which may be clicks, although the
  // bars show opens.
  const winner = isRunning ? undefined : winnerOf(test.variants, test.winner_criteria)
  return (
    <Card className="flex flex-wrap items-center gap-x-6 gap-y-4">
      <div className="min-w-0 flex-1 basis-80">
        <p className="flex items-center gap-2">
          <span className="truncate font-medium">{test.name}</span>
          <Badge tone={tones[test.status]}>{capitalize(test.status)}</Badge>
        </p>
        <p className="mb-3 text-muted-foreground text-xs">
          {test.test_sample_percent}% of the readers, decided by{' '}
          {test.winner_criteria === 'click_rate' ? 'clicks' : 'opens'}
          {isRunning && (ends ? ` · the better one goes out on ${ends}` : ' · being sent')}
          {chosen && ` · everybody else got ${chosen.variant_label}`}
        </p>
        <ul className="flex flex-col gap-2.5">
          {test.variants.map(({ id, variant_label, subject, sends, opens, clicks }) => (
            <li key={id}>
              <p className="mb-1 flex items-center gap-2">
                <span className="font-medium">{variant_label}</span>
                <span className="min-w-0 truncate">{subject}</span>
                {variant_label === winner?.variant_label && (
                  <Crown aria-label="Winner" className="size-3.5 shrink-0 text-warning" />
                )}
                <span className="ml-auto shrink-0 text-muted-foreground text-xs tabular-nums">
                  {count(sends)} sent · {percent(opens, sends)}% opened · {percent(clicks, sends)}%
                  clicked
                </span>
              </p>
              <Bar
                fraction={percent(opens, sends) / top}
                color={variant_label === winner?.variant_label ? 'var(--success)' : undefined}
              />
            </li>
          ))}
        </ul>
      </div>
      <div className="flex flex-col items-center gap-1">
        <Gauge label="confidence" score={test.confidence} text={`${test.confidence}%`} />
        <p className="text-muted-foreground text-xs">{test.lift}% lift of opens</p>
        {isRunning && canEdit && (
          <Button variant="outline" size="sm" onClick={() => endTest(test.id)}>
            Send the better one now
          </Button>
        )}
      </div>
      {(test.variants.length > 2 || test.winner_criteria === 'click_rate') && (
        <p className="basis-full text-muted-foreground text-xs">
          Confidence and lift compare the opens of the first two lines, whatever decides.
        </p>
      )}
    </Card>
  )
}
