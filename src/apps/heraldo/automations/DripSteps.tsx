/*
 * Draws a drip sequence as a vertical list in which steps can be selected, moved and removed. It
 * holds no state: the steps come in as props, and every change goes out as a complete new array
 * through onChange, so the parent has to pass the result back in. Counts are matched to steps by
 * position, while gaps and the selection are matched by step id. StepText picks the wording for
 * each step by its type.
 */
import { ArrowDown, ArrowUp, X } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { type AutomationNode, askedOf } from '#lib/marketing/automationSteps.ts'
import { readText } from '#lib/read.ts'
import { lookOfStep } from './stepLooks.ts'

interface DripStepsProps {
  steps: readonly AutomationNode[]
  /** How many readers stand at each, by its place. */
  counts: readonly number[]
  /**
   * Warnings by step id, each shown beneath the text of its step. A step without an entry shows
   * none.
   */
  gaps: ReadonlyMap<string, string>
  /** Subjects of written mails, by their id. */
  names: ReadonlyMap<string, string>
  selectedId: string | undefined
  canEdit: boolean
  onSelect: (id: string) => void
  onChange: (steps: AutomationNode[]) => void
}

/** A series of mails from the top, one step under the other. */
export function DripSteps({ steps, canEdit, onChange, ...props }: DripStepsProps) {
  // Works on a copy, since the steps passed in are read-only. With steps A, B, C, moving place 2
  // by -1 first takes C out, leaving A, B, then puts it in at place 1, giving A, C, B. The buttons
  // are disabled at both ends because a target of -1 would make splice count from the back and put
  // the step in the wrong spot.
  const move = (place: number, by: number) => {
    const next = [...steps]
    const [step] = next.splice(place, 1)
    // For a place outside the list nothing was taken out, so nothing is put back.
    if (step) next.splice(place + by, 0, step)
    onChange(next)
  }
  return (
    <ol aria-label="Steps" className="flex flex-col gap-2">
      {steps.map((step, place) => {
        const { ink, wash, icon: Icon } = lookOfStep(step)
        // Used in the labels of the buttons, so that each names the step it acts on even where the
        // step has no label.
        const name = step.label || step.type
        const gap = props.gaps.get(step.id)
        return (
          <li key={step.id} className="group flex items-start gap-3">
            <span
              className={cn('mt-1 grid size-8 shrink-0 place-items-center rounded-full', wash, ink)}
            >
              <Icon aria-hidden className="size-4" />
            </span>
            <button
              type="button"
              aria-pressed={step.id === props.selectedId}
              onClick={() => props.onSelect(step.id)}
              className={cn(
                'min-w-0 flex-1 rounded-lg px-3 py-2 text-left transition-colors hover:bg-accent',
                step.type === 'email' && 'border bg-card',
                step.id === props.selectedId && 'ring-2 ring-ring/40',
              )}
            >
              <StepText
                step={step}
                place={place}
                count={props.counts[place] ?? 0}
                names={props.names}
              />
              {gap && <span className="mt-1 block text-warning text-xs">{gap}</span>}
            </button>
            {canEdit && (
              <span className="flex not-group-hover:not-group-focus-within:out-of-sight">
                <IconButton
                  icon={ArrowUp}
                  label={`Move “${name}” up`}
                  variant="ghost"
                  size="icon-sm"
                  disabled={place === 0}
                  onClick={() => move(place, -1)}
                />
                <IconButton
                  icon={ArrowDown}
                  label={`Move “${name}” down`}
                  variant="ghost"
                  size="icon-sm"
                  disabled={place === steps.length - 1}
                  onClick={() => move(place, 1)}
                />
                <IconButton
                  icon={X}
                  label={`Remove “${name}”`}
                  variant="ghost"
                  size="icon-sm"
                  onClick={() => onChange(steps.filter(({ id }) => id !== step.id))}
                />
              </span>
            )}
          </li>
        )
      })}
    </ol>
  )
}

interface StepTextProps {
  step: AutomationNode
  place: number
  count: number
  names: ReadonlyMap<string, string>
}

/**
 * Waits and conditions have their own wording, and every other type falls through to the last
 * form. The count of readers appears on waits and on that last form, and only above zero; a
 * condition does not show it.
 */
function StepText({ step, place, count, names }: StepTextProps) {
  const asked = askedOf(step)
  // Reads a setting as text with an empty fallback, so that each “||” below can pass on to the
  // next choice.
  const said = (key: string) => readText(asked[key], '')
  // A wait of zero or none is written with a question mark, and a missing unit as days: a value of
  // 3 without a unit reads “Wait 3 days”.
  if (step.type === 'delay') {
    return (
      <span className="text-muted-foreground">
        Wait {String(asked.delay_value || '?')} {said('delay_unit') || 'days'}
        {count > 0 && (
          <Badge tone="warning" className="ml-2">
            {writeFigure(count)} waiting
          </Badge>
        )}
      </span>
    )
  }
  if (step.type === 'condition') {
    return (
      <span className="flex flex-wrap items-center gap-2">
        {said('condition') || step.label || 'Condition'}
        <Badge tone="success">Yes →</Badge>
        <Badge tone="destructive">No → Skip</Badge>
      </span>
    )
  }
  // The subject of the written mail comes before the subject kept in the step, then the step's
  // label, then a plain word. Places count from zero, so the number shown is one higher.
  return (
    <>
      <span className="flex items-center gap-2">
        <span className="min-w-0 truncate font-medium">
          {names.get(said('campaign_id')) || said('subject') || step.label || 'Email'}
        </span>
        {count > 0 && <Badge tone="primary">{writeFigure(count)} contacts</Badge>}
      </span>
      <span className="block text-muted-foreground text-xs">Step {place + 1}</span>
    </>
  )
}
