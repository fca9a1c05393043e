/*
 * Lists each colleague's hours against the weekly capacity, as text, bar and percentage.
 * `useWorkload` gives the hours by user id, `usePracticePeople` turns the ids into names, and
 * `loadOf` relates hours to the capacity. The resulting load sets the length and colour of the bar
 * and the colour of the hours.
 */
import { UsersRound } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { loadOf } from '#lib/legal/figures.ts'
import { toNumber } from '#lib/number.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { usePracticePeople } from '../parts/usePracticePeople.ts'
import { useWorkload } from '../records/figures.ts'
import { usePracticeSettings } from '../settings/usePracticeSettings.ts'
import { CardHead } from './CardHead.tsx'

/**
 * Both limits are exclusive: 80 is still green, 81 to 95 are in the warning colour, and 96 is the
 * first whole percentage in red. The hours above the bar turn red at the same upper limit, which
 * is written out again there, so change both together.
 */
const inkOf = (load: number) =>
  load > 95 ? 'var(--destructive)' : load > 80 ? 'var(--warning)' : 'var(--success)'

/** What everybody worked since Monday, beside what a week holds. */
export function JurivaTeamWorkload() {
  const { scopeId, isSample } = useJuriva()
  const { figure } = useNotation()
  const { getSetting } = usePracticeSettings()
  const query = useWorkload(scopeId)
  // Asks for no people until the workload is loaded. The hook still has to run on each render,
  // hence the empty list.
  const person = usePracticePeople(query.data?.map(({ user_id }) => user_id) ?? [])
  // Samples use a fixed 48 hours. Otherwise the setting is read as a number, and a result of 0 or
  // NaN falls back to 40, so that `loadOf` does not receive an empty capacity.
  const capacity = isSample ? 48 : toNumber(String(getSetting('hours.week'))) || 40
  return (
    <Card className="flex flex-col gap-4">
      <CardHead title="Team Workload" icon={UsersRound} />
      <QueryView
        query={query}
        failure="The hours could not be loaded."
        empty={
          <EmptyHint
            icon={UsersRound}
            title="Nobody has hours or matters yet"
            hint="What everybody works in a week will stand here."
          />
        }
      >
        {(colleagues) => (
          <ul className="flex flex-col gap-3">
            {colleagues.map(({ user_id, hours }) => {
              // In percent, while `Bar` takes a fraction: a load of 50 is passed on as 0.5.
              const load = loadOf(hours, capacity)
              return (
                <li key={user_id}>
                  <div className="mb-1.5 flex items-center gap-2">
                    <Avatar name={person(user_id)} className="size-6" />
                    <span className="min-w-0 flex-1 truncate">{person(user_id)}</span>
                    <span
                      className={cn(
                        'tabular-nums',
                        load > 95 ? 'text-destructive' : 'text-muted-foreground',
                      )}
                    >
                      {figure(hours)}h / {figure(capacity)}h
                    </span>
                  </div>
                  <div className="flex items-center gap-2">
                    <Bar fraction={load / 100} color={inkOf(load)} className="h-1.5" />
                    <span className="min-w-10 text-right text-muted-foreground text-xs tabular-nums">
                      {load}%
                    </span>
                  </div>
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </Card>
  )
}
