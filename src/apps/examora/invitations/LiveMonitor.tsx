/*
 * Shows a workspace's running tests as a list that is fetched again at each tick of a timer. The
 * minutes left are worked out at every drawing from the browser's clock, so they move on even
 * where the rows stay the same. The list may hold fewer rows than there are running tests, so the
 * button that gives more time reads the ids for itself and hands them to the dialog.
 */
import { Clock, Radio } from 'lucide-react'
import { useEffect, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useFigures } from '../records/figures.ts'
import { AddTimeDialog } from './AddTimeDialog.tsx'
import { useTicker } from './useTicker.ts'

/**
 * Rounds up: 61 seconds left give 2, and the last half minute still gives 1. A moment that has
 * passed gives zero or less, which the list raises to 0 before it is shown.
 */
const minutesTo = (moment: string) => Math.ceil((Date.parse(moment) - Date.now()) / 60_000)

/** All of them, also those beyond the list. */
const runningTests = async (workspaceId: string) =>
  (
    await readAll((from, to) =>
      supabase
        .from('examora_invitations')
        .select('id')
        .eq('workspace_id', workspaceId)
        .eq('status', 'started')
        .order('id')
        .range(from, to),
    )
  ).map(({ id }) => id)

/** Who is taking a test at this moment, and how far they are. */
export default function LiveMonitor() {
  const { workspaceId } = useExamora()
  // Each row carries the total of running tests beside its own facts, and the heading takes it
  // from the first row. The list must therefore have a row whenever it is drawn. With a total of
  // 240 and 100 rows the heading adds that the latest 100 are listed.
  const query = useFigures('examora_running', { p_workspace_id: workspaceId }, [
    'examora_invitations',
  ])
  // Has two uses: its change draws the times anew, and it sets off the effect below.
  const tick = useTicker()
  // Taken out of the query so that the effect hangs on this function alone. With the whole query
  // object as a dependency, a finished fetch could itself set off the next one.
  const { refetch } = query
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew at each tick.
  useEffect(() => void refetch(), [tick, refetch])
  // Undefined keeps the dialog closed. The ids are read once at the press and then held, so later
  // fetches do not change whom the dialog is about.
  const [late, setLate] = useState<string[]>()
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={Radio}
            title="Nobody is taking a test now"
            description="Here you see how far people are, while they are at it."
          />
        }
      >
        {(rows) => (
          <>
            <Toolbar>
              <p className="text-muted-foreground">
                {plural(rows[0]!.total, 'person is', 'people are')} at it now
                {rows[0]!.total > rows.length && `. The latest ${rows.length} are listed.`}
              </p>
              <Button
                variant="outline"
                className="ml-auto"
                onClick={async () => setLate(await runningTests(workspaceId))}
              >
                <Clock aria-hidden /> More time for all
              </Button>
            </Toolbar>
            <ul className="flex flex-col gap-2">
              {rows.map((row) => (
                <li key={row.id}>
                  <Card className="grid grid-cols-[minmax(0,1.5fr)_minmax(0,1fr)_auto] items-center gap-5">
                    <span className="min-w-0">
                      <span className="block truncate font-medium">{row.candidate}</span>
                      <span className="block truncate text-muted-foreground">
                        {row.assessment}
                        {row.device && ` · ${row.device}`}
                        {row.signals > 0 && ` · ${plural(row.signals, 'signal')}`}
                      </span>
                    </span>
                    <span>
                      <Bar fraction={row.questions ? row.answered / row.questions : null} />
                      <span className="text-muted-foreground text-xs">
                        {row.answered} of {row.questions} answered
                      </span>
                    </span>
                    <span className="text-right tabular-nums">
                      {row.ends_at
                        ? `${plural(Math.max(0, minutesTo(row.ends_at)), 'minute')} left`
                        : 'No limit'}
                      <span className="block text-muted-foreground text-xs">
                        {row.seen_at && `seen ${timeAgo(row.seen_at, new Date())}`}
                      </span>
                    </span>
                  </Card>
                </li>
              ))}
            </ul>
          </>
        )}
      </QueryView>
      {/* It stays open where the last of them ends meanwhile. */}
      {late && <AddTimeDialog ids={late} onClose={() => setLate(undefined)} />}
    </>
  )
}
