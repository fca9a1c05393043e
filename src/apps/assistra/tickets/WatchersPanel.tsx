/*
 * Shows who watches a ticket and a button to start or stop watching. The panel keeps no state: the
 * watchers, the own state and the toggle come from the parent, and only names and pictures are
 * looked up here.
 */
import { Eye, EyeOff } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useHelpdeskAgents } from '../records/agents.ts'

interface WatchersPanelProps {
  /**
   * Two fields are enough: id is the key of the list item, and user_id finds the agent.
   */
  watchers: readonly Pick<Row<'assistra_ticket_watchers'>, 'id' | 'user_id'>[]
  /**
   * Given by the parent and not worked out from watchers. It sets the wording, icon and look of
   * the button.
   */
  isWatching: boolean
  onToggle: () => unknown
  /**
   * Holds the button back, so that nobody toggles a state that isn't known yet.
   */
  isLoading: boolean
}

/** Who hears of what happens here, beside the one who has the ticket. */
export function WatchersPanel({ watchers, isWatching, onToggle, isLoading }: WatchersPanelProps) {
  // The heading counts all watchers, but the pictures stop at five: with eight it says 8 and shows
  // five pictures and "+3".
  const { agentOf } = useHelpdeskAgents()
  return (
    <section aria-label="Watchers" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Watchers ({watchers.length})</h3>
        <Tooltip content={isWatching ? 'Stop watching this ticket' : 'Get notified of updates'}>
          <Button
            size="sm"
            variant={isWatching ? 'secondary' : 'outline'}
            disabled={isLoading}
            onClick={onToggle}
          >
            {isWatching ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
            {isWatching ? 'Unwatch' : 'Watch'}
          </Button>
        </Tooltip>
      </div>
      {watchers.length > 0 && (
        <ul className="flex items-center gap-1">
          {watchers.slice(0, 5).map(({ id, user_id }) => {
            // Undefined for a watcher who isn't among the agents. They keep their place in the
            // row, with a general name and no picture, so the count still fits.
            const agent = agentOf(user_id)
            const name = agent?.display_name ?? 'Someone who left'
            return (
              <li key={id}>
                <Tooltip content={name}>
                  <span className="flex">
                    <Avatar name={name} src={agent?.avatar_url} className="size-6" />
                    <span className="sr-only">{name}</span>
                  </span>
                </Tooltip>
              </li>
            )
          })}
          {watchers.length > 5 && (
            <li className="text-muted-foreground text-xs">+{watchers.length - 5}</li>
          )}
        </ul>
      )}
    </section>
  )
}
