/*
 * Draws one automation rule as a collapsible card and its workflow as a tree of steps. The card
 * keeps only whether it is open; switching, editing, duplicating and deleting go to its parent
 * through callbacks. Once opened, a rule with workflow steps is drawn step by step, and one
 * without them as a row of its plain actions, with the rule's conditions first in both cases. The
 * step view calls itself for the two branches of a condition and is exported, so it can also be
 * used outside the card.
 */
import { ChevronDown, ChevronUp, CopyPlus, Ellipsis, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type AutomationRule,
  actionDetail,
  conditionsOf,
  conditionText,
  ruleSummary,
  type WorkflowStep,
  waitText,
} from '#lib/deals/rules.ts'
import { actionLook, stepKinds, triggerLook } from './looks.ts'

interface Named {
  id: string
  name: string
}

/**
 * The card shows the rule it is given and changes nothing in it: after onToggle the switch moves
 * only when the parent passes a rule with the new enabled value.
 */
interface AutomationCardProps {
  automation: AutomationRule
  triggerCount: number
  stages: readonly Named[]
  onToggle: (isOn: boolean) => void
  onEdit: () => void
  onDuplicate: () => void
  onDelete: () => void
}

/** A rule: what sets it off, and, once opened, what it does. */
export function AutomationCard(props: AutomationCardProps) {
  const { automation, triggerCount, stages, onToggle, onEdit, onDuplicate, onDelete } = props
  // Whether the card is open lives here alone, so it starts closed each time it is mounted.
  const [isOpen, setOpen] = useState(false)
  const { icon: Icon } = triggerLook(automation.trigger)
  // A rule may come without workflowSteps. The empty default makes it take the path of plain
  // actions below.
  const { name, enabled, workflowSteps = [] } = automation
  const Chevron = isOpen ? ChevronUp : ChevronDown
  return (
    <li className={cn('animate-rise rounded-md border', !enabled && 'opacity-50')}>
      <div className="flex items-center gap-2 pr-2">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="flex min-w-0 flex-1 items-center gap-3 rounded-md p-3 text-left"
        >
          <span
            className={cn(
              'flex size-8 shrink-0 items-center justify-center rounded-md',
              enabled ? 'bg-primary-tint text-primary' : 'bg-accent',
            )}
          >
            <Icon aria-hidden className="size-4" />
          </span>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium">{name}</span>
            <span className="block truncate text-muted-foreground text-xs">
              {ruleSummary(automation, triggerCount)}
            </span>
          </span>
          <Chevron aria-hidden className="size-4 text-muted-foreground" />
        </button>
        <Switch aria-label={`${name} is on`} checked={enabled} onCheckedChange={onToggle} />
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${name}`} />}
        >
          <MenuItem icon={Pencil} onClick={onEdit}>
            Edit
          </MenuItem>
          <MenuItem icon={CopyPlus} onClick={onDuplicate}>
            Duplicate
          </MenuItem>
          <MenuItem icon={Trash2} destructive onClick={onDelete}>
            Delete
          </MenuItem>
        </DropdownMenu>
      </div>
      {isOpen && (
        <div className="flex flex-col gap-2 border-t p-3">
          {workflowSteps.length > 0 ? (
            <>
              <Conditions rule={automation} />
              {workflowSteps.map((step) => (
                <WorkflowStepView key={step.id} step={step} stages={stages} />
              ))}
            </>
          ) : (
            <AutomationRuleSummary automation={automation} />
          )}
        </div>
      )}
    </li>
  )
}

const chip = 'inline-flex items-center gap-1.5 rounded-full border px-2 py-0.5 text-xs'

/**
 * Without conditions this yields false, which React renders as nothing. Only the logic "or" reads
 * "If any"; every other value, a missing one included, reads "If".
 */
const Conditions = ({ rule }: { rule: AutomationRule }) =>
  rule.conditions.length > 0 && (
    <p className="flex flex-wrap items-center gap-1.5">
      <span className="text-muted-foreground text-xs">{rule.logic === 'or' ? 'If any' : 'If'}</span>
      {rule.conditions.map((condition) => (
        <span key={conditionText(condition)} className={chip}>
          {conditionText(condition)}
        </span>
      ))}
    </p>
  )

/**
 * For rules that hold plain actions instead of steps. It shows what kind of action each one is,
 * without the details that the step view adds.
 */
const AutomationRuleSummary = ({ automation }: { automation: AutomationRule }) => (
  <>
    <Conditions rule={automation} />
    <p className="flex flex-wrap items-center gap-1.5">
      <span className="text-muted-foreground text-xs">Then</span>
      {automation.actions.map(({ type }, i) => {
        const { icon: Icon, label } = actionLook(type)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: an action is its place.
          <span key={i} className={chip}>
            <Icon aria-hidden className="size-3" />
            {label}
          </span>
        )
      })}
    </p>
  </>
)

/**
 * Callers leave depth out for a top-level step. It counts how many conditions enclose the step and
 * affects the layout only.
 */
interface WorkflowStepViewProps {
  step: WorkflowStep
  stages: readonly Named[]
  depth?: number
}

/** A step as it reads; a condition shows its two ways. */
export function WorkflowStepView({ step, stages, depth = 0 }: WorkflowStepViewProps) {
  // Actions are handled first because their look is found by actionType, while the other steps are
  // looked up by their type. The stages are passed along for the action's detail text.
  if (step.type === 'action') {
    const { icon: Icon, label, color } = actionLook(step.actionType)
    return (
      <p className="flex items-center gap-2">
        <Icon aria-hidden className="size-4 shrink-0" style={{ color }} />
        {label}
        {actionDetail(step, stages)}
      </p>
    )
  }
  // A step type that stepKinds does not list is left out of the view instead of breaking the whole
  // card.
  const look = stepKinds.find(({ value }) => value === step.type)
  if (!look) return null
  const line = (text: string) => (
    <p className="flex items-center gap-2">
      <look.icon aria-hidden className="size-4 shrink-0" style={{ color: look.color }} />
      {text}
    </p>
  )
  // Once actions and waits have returned, whatever remains is read as a condition. A new kind of
  // step needs its own case before this point.
  if (step.type === 'wait') return line(waitText(step))
  const { trueBranch = [], falseBranch = [], logic } = step
  // Two conditions reading A and B become "A or B" when the logic is "or", and "A and B"
  // otherwise.
  const asked = conditionsOf(step)
    .map(conditionText)
    .join(logic === 'or' ? ' or ' : ' and ')
  // The order here is the order on screen, and each label also serves as the React key, so the two
  // must differ.
  const ways = [
    ['✓ Yes', trueBranch],
    ['✗ No', falseBranch],
  ] as const
  // Without steps in either branch only the question is shown; if just one branch is empty, it
  // says "No steps". Conditions at depth 0 and 1 put their branches side by side on wider screens,
  // while from depth 2 on they are stacked, since each level narrows the space.
  return (
    <div>
      {line(`If ${asked}`)}
      {trueBranch.length + falseBranch.length > 0 && (
        <div className={cn('mt-2 ml-6 grid gap-2', depth < 2 && 'sm:grid-cols-2')}>
          {ways.map(([label, steps]) => (
            <div key={label} className="flex flex-col gap-1.5 rounded-md border p-2">
              <p className="text-muted-foreground text-xs">{label}</p>
              {steps.length === 0 && <p className="text-muted-foreground">No steps</p>}
              {steps.map((each) => (
                <WorkflowStepView key={each.id} step={each} stages={stages} depth={depth + 1} />
              ))}
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
