import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { NoRows } from '../../kit/NoRows.tsx'

interface RunCardsProps<Run> {
  query: QueryState<Run[]>
  /** "payment runs". */
  name: string
  icon: LucideIcon
  /** What such a run does. */
  intro: string
  /** For a company without any: how to begin. */
  description: string
  add: Command
  card: (run: Run) => ReactNode
}

/** All runs of a kind as cards, the newest first. */
export function RunCards<Run extends { id: string }>({
  query,
  name,
  icon,
  intro,
  description,
  add,
  card,
}: RunCardsProps<Run>) {
  useCommands([add])
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">{intro}</p>
        {add.available && (
          <CommandButton command={add} size="sm" variant="default" className="ml-auto" />
        )}
      </Toolbar>
      <QueryView
        query={query}
        failure={`The ${name} could not be loaded.`}
        empty={
          <SecondOfferContext value>
            <NoRows icon={icon} name={name} description={description} command={add} />
          </SecondOfferContext>
        }
      >
        {(runs) => (
          <ul className="grid gap-2">
            {runs.map((run) => (
              <li key={run.id}>{card(run)}</li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}
