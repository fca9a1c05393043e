/*
 * Shows one objective as a card with its key results, and offers the actions on them. The
 * objective and its results use the same small parts for facts and actions, so what a user may do
 * is decided per goal through `place`. Choosing an action stores which dialog is open, and that
 * dialog is mounted beside the menu until it reports that it has closed. Deleting is the
 * exception: it asks for confirmation and then acts directly.
 */
import { Ellipsis, History, MessageSquarePlus, Pencil, Plus, Sparkles, Trash } from 'lucide-react'
import { memo, useState } from 'react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { deleteGoal, type Goal } from '../records/goals.ts'
import { CheckinDialog } from './CheckinDialog.tsx'
import { CheckinHistory } from './CheckinHistory.tsx'
import { GoalAnalysis } from './GoalAnalysis.tsx'
import { GoalDialog } from './GoalDialog.tsx'
import { ConfidenceBadge, GoalProgressBar, GoalProgressRing } from './GoalProgress.tsx'
import { lookOfStatus } from './goalLooks.ts'
import type { GoalPlace } from './useGoalPlace.ts'

/**
 * The dialogs that `GoalActions` can open. 'edit' changes the goal itself, while 'result' adds a
 * new key result beneath it.
 */
type Opened = 'edit' | 'result' | 'checkin' | 'history' | 'analysis'

/** An objective with its key results, and everything that can be done with them. */
export const GoalCard = memo(function GoalCard({ goal, place }: { goal: Goal; place: GoalPlace }) {
  const { label, tone } = lookOfStatus(goal.status)
  // Belongs to the "Add a key result" button, which appears when the objective has none and the
  // user may manage it. The dialog is rendered outside that condition, so it stays mounted until
  // it is closed even if the first key result arrives and the button goes.
  const [isAdding, setAdding] = useState(false)
  return (
    <Card className="@container flex flex-col gap-3 [contain-intrinsic-size:auto_160px] [content-visibility:auto]">
      <div className="flex items-start gap-3">
        <GoalProgressRing progress={goal.progress} status={goal.status} />
        <div className="min-w-0 flex-1">
          <p className="wrap-anywhere font-medium">{goal.title}</p>
          <p className="mt-1 flex flex-wrap items-center gap-1.5 text-muted-foreground text-xs">
            <Badge tone={tone}>{label}</Badge>
            {goal.confidence && <ConfidenceBadge confidence={goal.confidence} />}
            {goal.team && (
              <span>
                {goal.team.icon || '👥'} {goal.team.name}
              </span>
            )}
            <Facts goal={goal} place={place} />
          </p>
        </div>
        <GoalActions goal={goal} place={place} />
      </div>
      {goal.key_results.length === 0 && place.canManage(goal) && (
        <Button
          variant="ghost"
          size="sm"
          className="-ml-2.5 self-start text-muted-foreground"
          onClick={() => setAdding(true)}
        >
          <Plus aria-hidden /> Add a key result
        </Button>
      )}
      {isAdding && <GoalDialog place={place} parent={goal} onClose={() => setAdding(false)} />}
      {goal.key_results.length > 0 && (
        <ul className="flex flex-col divide-y border-t">
          {goal.key_results.map((result) => (
            <li key={result.id} className="flex items-center gap-3 py-2 last:pb-0">
              <div className="min-w-0 flex-1">
                <p className="truncate">{result.title}</p>
                <p className="flex flex-wrap gap-x-2 text-muted-foreground text-xs">
                  {result.current_value !== null && result.target_value !== null && (
                    <span className="tabular-nums">
                      {result.current_value}/{result.target_value} {result.unit}
                    </span>
                  )}
                  <Facts goal={result} place={place} />
                </p>
              </div>
              <span className="w-20 shrink-0 @lg:w-32">
                <GoalProgressBar progress={result.progress} status={result.status} showLabel />
              </span>
              <GoalActions goal={result} place={place} />
            </li>
          ))}
        </ul>
      )}
    </Card>
  )
})

/**
 * Owner and due date, for an objective and for a key result alike. It returns a fragment so that
 * the parts take their place directly in the wrapping row of the parent. A part that is not set is
 * left out.
 */
function Facts({ goal, place }: { goal: Goal; place: GoalPlace }) {
  // Short-circuits on a goal without an owner, so the person lookup gets a real id.
  const owner = goal.owner_id && place.state.personOf(goal.owner_id)
  return (
    <>
      {owner && (
        <span className="flex min-w-0 items-center gap-1">
          <Avatar name={owner.name} src={owner.avatarUrl} className="size-4 text-[0.5rem]" />
          <span className="truncate">{owner.name}</span>
        </span>
      )}
      {goal.due_date && <span className="whitespace-nowrap">due {writeDay(goal.due_date)}</span>}
    </>
  )
}

/**
 * The menu of one goal, with its dialogs. `canUpdate` opens checking in and editing, `canManage`
 * opens adding and deleting, the history needs neither, and the analysis depends on the AI being
 * ready. An objective also has "Check in" as a button outside the menu, and it alone can be given
 * key results.
 */
function GoalActions({ goal, place }: { goal: Goal; place: GoalPlace }) {
  // A single value rather than a flag per dialog, so that at most one of them is open for a goal.
  // As a dialog is mounted just while its name is set here, its state starts afresh each time.
  const [open, setOpen] = useState<Opened>()
  const isAiReady = useAiReady()
  const close = () => setOpen(undefined)
  const { canManage, canUpdate, state } = place
  // The question names what is lost along with the goal: with key results, those and the
  // check-ins; otherwise the check-ins alone. The length is read for key results too, so they must
  // carry a `key_results` array, even an empty one.
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${goal.title}”?`,
      description: goal.key_results.length
        ? 'Its key results and check-ins go with it.'
        : 'Its check-ins go with it.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Declining the question leaves the goal untouched.
    if (agreed) await deleteGoal(goal.id)
  }
  return (
    <>
      <span className="flex shrink-0 items-center">
        {canUpdate(goal) && goal.goal_type === 'objective' && (
          <Button variant="outline" size="sm" onClick={() => setOpen('checkin')}>
            Check in
          </Button>
        )}
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More on ${goal.title}`} />}
        >
          {canUpdate(goal) && (
            <>
              <MenuItem icon={MessageSquarePlus} onClick={() => setOpen('checkin')}>
                Check in
              </MenuItem>
              <MenuItem icon={Pencil} onClick={() => setOpen('edit')}>
                Edit
              </MenuItem>
            </>
          )}
          <MenuItem icon={History} onClick={() => setOpen('history')}>
            Check-in history
          </MenuItem>
          {isAiReady && (
            <MenuItem icon={Sparkles} onClick={() => setOpen('analysis')}>
              Analyze with AI
            </MenuItem>
          )}
          {canManage(goal) && (
            <>
              {goal.goal_type === 'objective' && (
                <MenuItem icon={Plus} onClick={() => setOpen('result')}>
                  Add key result
                </MenuItem>
              )}
              <MenuItem icon={Trash} destructive onClick={remove}>
                Delete
              </MenuItem>
            </>
          )}
        </DropdownMenu>
      </span>
      {open === 'edit' && <GoalDialog place={place} opened={goal} onClose={close} />}
      {open === 'result' && <GoalDialog place={place} parent={goal} onClose={close} />}
      {open === 'checkin' && <CheckinDialog goal={goal} onClose={close} />}
      {open === 'history' && <CheckinHistory goal={goal} state={state} onClose={close} />}
      {open === 'analysis' && <GoalAnalysis goal={goal} state={state} onClose={close} />}
    </>
  )
}
