/*
 * Lets the user settle calendar conflicts by picking a side for each event, then hands all the
 * choices over together. The conflicts come from the last calendar result in `sync`, while the
 * choices stay in this screen until the button is pressed. Each card reports a pick upwards and
 * gets it back as `winner`, so the screen's state is the one place where choices are kept.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { SectionFrame } from '../cards.tsx'
import { ChoiceButton } from './ChoiceButton.tsx'
import type { CalendarConflict, OutlookScreenProps } from './useOutlookSync.ts'

type Winner = 'outlook' | 'dealwright'

/** Events that were changed on both sides since they last agreed. */
export function CalendarConflictsScreen({ sync, onBack }: OutlookScreenProps) {
  const { conflicts } = sync.lastCalendarResult
  // Keyed by `dealwright_activity_id`; an event without an entry hasn't been decided yet.
  const [winners, setWinners] = useState<Record<string, Winner | undefined>>({})
  // Counts over the conflicts and not over the stored choices, so a choice whose event has left
  // the list doesn't add to it. With 2 of 3 decided the button reads "Resolve 2 / 3" and stays
  // disabled; at 3 it can be pressed.
  const chosen = conflicts.filter((each) => winners[each.dealwright_activity_id]).length
  const resolve = async () => {
    await sync.resolveConflicts(
      conflicts.map(({ dealwright_activity_id, outlook }) => {
        // The button is disabled until each event has a winner, so the fallback mainly satisfies
        // the type. The Outlook version is sent along just where it wins; otherwise spreading
        // `false` adds no field.
        const winner = winners[dealwright_activity_id] ?? 'dealwright'
        return {
          dealwright_activity_id,
          winner,
          ...(winner === 'outlook' && { outlook_data: outlook }),
        }
      }),
    )
    // Comes after the awaited call, so the screen stays open with its choices if that call throws.
    onBack()
  }
  return (
    <SectionFrame
      title="Calendar Conflicts"
      description={`${conflicts.length} event(s) modified in both Outlook and Dealwright`}
      onBack={onBack}
    >
      <div className="flex max-h-100 flex-col gap-3 overflow-y-auto">
        {conflicts.map((conflict) => (
          <ConflictChoiceCard
            key={conflict.dealwright_activity_id}
            conflict={conflict}
            winner={winners[conflict.dealwright_activity_id]}
            onChoose={(winner) =>
              setWinners({ ...winners, [conflict.dealwright_activity_id]: winner })
            }
          />
        ))}
      </div>
      <Button
        className="self-start"
        disabled={conflicts.length === 0 || chosen < conflicts.length}
        onClick={resolve}
      >
        Resolve {chosen} / {conflicts.length}
      </Button>
    </SectionFrame>
  )
}

interface ConflictChoiceCardProps {
  conflict: CalendarConflict
  /**
   * Undefined until a side is picked, which leaves both buttons unpressed.
   */
  winner: Winner | undefined
  onChoose: (winner: Winner) => void
}

/**
 * The heading takes Outlook's title and falls back to Dealwright's when that is empty.
 * Descriptions are cut to their first 50 characters to keep both sides comparable at a glance, and
 * an empty one shows a dash.
 */
const ConflictChoiceCard = ({ conflict, winner, onChoose }: ConflictChoiceCardProps) => (
  <Card className="flex flex-col gap-2 p-3">
    <h3 className="font-medium">{conflict.outlook.title || conflict.dealwright.title}</h3>
    <div className="grid grid-cols-2 gap-2">
      {(['outlook', 'dealwright'] as const).map((side) => (
        <ChoiceButton
          key={side}
          side={side}
          isChosen={winner === side}
          onClick={() => onChoose(side)}
        >
          <span className="block text-muted-foreground text-xs">
            {side === 'outlook' ? 'Outlook' : 'Dealwright'}
          </span>
          <span className="block">{conflict[side].title}</span>
          <span className="block text-muted-foreground text-xs">
            {conflict[side].description.slice(0, 50) || '-'}
          </span>
        </ChoiceButton>
      ))}
    </div>
  </Card>
)
