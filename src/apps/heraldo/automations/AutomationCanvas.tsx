/*
 * Draws an automation as a vertical list, with lines and insert buttons between the steps. It
 * keeps no state: steps, selection, counts and gaps come in as props, and each press goes back out
 * through `onSelect`, `onInsert` or `onRemove`. `AutomationCanvas` handles what lies between the
 * steps and passes the remaining props on to `Step`, which looks up its own count and gap by the
 * id of its node. `StepPicker` offers the kinds of step and hands back one without an id.
 */
import { Plus, TriangleAlert, X } from 'lucide-react'
import { Fragment } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuGroup, MenuItem } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { AutomationNode } from '#lib/marketing/automationSteps.ts'
import { configText, lookOfStep, stepKinds } from './stepLooks.ts'

/**
 * Two separate groups, which the badge adds up: 3 active and 2 waiting show as “5 (2 waiting)”.
 */
export interface StepCount {
  active: number
  waiting: number
}

interface AutomationCanvasProps {
  nodes: readonly AutomationNode[]
  selectedId: string | undefined
  /**
   * Counts and gaps are both keyed by step id. A step missing from them shows no badge and no
   * warning.
   */
  counts: ReadonlyMap<string, StepCount>
  gaps: ReadonlyMap<string, string>
  /** What ids in the settings stand for. */
  names: ReadonlyMap<string, string>
  /**
   * Without it the insert and remove buttons are left out, but steps can still be selected.
   */
  canEdit: boolean
  onSelect: (id: string) => void
  /** Puts a step behind another one, or first. */
  onInsert: (step: Omit<AutomationNode, 'id'>, afterId?: string) => void
  onRemove: (id: string) => void
}

/** An automation as a column of steps, from the top. */
export function AutomationCanvas({ nodes, canEdit, onInsert, ...props }: AutomationCanvasProps) {
  return (
    <ol aria-label="Steps" className="flex flex-col items-center">
      {nodes.map((node, place) => {
        // Undefined for the first step, so nothing is drawn above it. What stands between two
        // steps is drawn along with the lower one, and an insert there goes behind the upper one.
        // That is also why the Yes and No badges depend on the type of `before`: a “No” skips the
        // step drawn right below.
        const before = nodes[place - 1]
        return (
          <Fragment key={node.id}>
            {before && (
              <li className="flex flex-col items-center">
                {before.type === 'condition' && (
                  <span className="flex gap-2 pt-1">
                    <Badge tone="success">Yes</Badge>
                    <Badge tone="destructive">No: skips the next</Badge>
                  </span>
                )}
                <Line />
                {canEdit && (
                  <>
                    <StepPicker
                      label={`Insert a step after “${before.label || before.type}”`}
                      onPick={(step) => onInsert(step, before.id)}
                    />
                    <Line />
                  </>
                )}
              </li>
            )}
            <Step node={node} canEdit={canEdit} {...props} />
          </Fragment>
        )
      })}
      {canEdit && (
        <li className="flex flex-col items-center">
          {nodes.length > 0 && <Line />}
          <StepPicker
            label="Add a step"
            isWide
            onPick={(step) => onInsert(step, nodes.at(-1)?.id)}
          />
        </li>
      )}
    </ol>
  )
}

/**
 * Pure decoration, hidden from screen readers, which get the order from the list itself.
 */
const Line = () => <span aria-hidden className="h-4 w-px bg-border" />

interface StepPickerProps {
  label: string
  isWide?: boolean
  /**
   * Whoever receives the step must give it an id before it joins the others.
   */
  onPick: (step: Omit<AutomationNode, 'id'>) => void
}

/**
 * The narrow form shows just a plus, so its label moves into `aria-label` and `title`. A picked
 * step gets its own copy of `config`, because the entries in `stepKinds` are shared by every
 * picker and a change to one step must not reach them.
 */
function StepPicker({ label, isWide, onPick }: StepPickerProps) {
  return (
    <DropdownMenu
      align="center"
      trigger={
        isWide ? (
          <Button variant="outline" size="sm">
            <Plus aria-hidden /> {label}
          </Button>
        ) : (
          <Button
            variant="outline"
            size="icon-sm"
            aria-label={label}
            title={label}
            className="size-6 rounded-full"
          >
            <Plus aria-hidden />
          </Button>
        )
      }
    >
      {stepKinds.map(({ title, kinds }) => (
        <MenuGroup key={title} label={title}>
          {kinds.map((step) => (
            <MenuItem
              key={step.kind}
              icon={lookOfStep(step).icon}
              onClick={() => onPick({ ...step, config: { ...step.config } })}
            >
              {step.label}
            </MenuItem>
          ))}
        </MenuGroup>
      ))}
    </DropdownMenu>
  )
}

/**
 * Follows the props of the canvas, so a prop added there is asked for here as well, unless it is
 * left out by name.
 */
type StepProps = Omit<AutomationCanvasProps, 'nodes' | 'onInsert'> & { node: AutomationNode }

function Step({ node, selectedId, counts, gaps, names, canEdit, onSelect, onRemove }: StepProps) {
  const { ink, wash, dot, icon: Icon } = lookOfStep(node)
  // Falls back to zeros where nobody stands at the step, and the badge appears only when the sum
  // is above 0.
  const { active = 0, waiting = 0 } = counts.get(node.id) ?? {}
  const text = configText(node, names)
  const gap = gaps.get(node.id)
  // The remove button is a sibling of the large select button, not a child: buttons may not be
  // nested in HTML, and a press on the cross would otherwise select the step as well. It stays out
  // of sight until the step is hovered or holds the focus, so the keyboard can reach it too.
  return (
    <li className="group relative w-80 max-w-full">
      <button
        type="button"
        aria-pressed={node.id === selectedId}
        onClick={() => onSelect(node.id)}
        className={cn(
          'flex w-full items-start gap-3 rounded-lg border bg-card p-3 pr-9 text-left transition-colors hover:border-input',
          node.id === selectedId && 'border-ring ring-2 ring-ring/40',
        )}
      >
        <span className={cn('grid size-8 shrink-0 place-items-center rounded-md', wash, ink)}>
          <Icon aria-hidden className="size-4" />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-1.5 text-2xs text-muted-foreground uppercase tracking-wide">
            <span aria-hidden className={cn('size-1.5 rounded-full', dot)} />
            {node.type}
          </span>
          <span className="block truncate font-medium">{node.label}</span>
          {text && <span className="block truncate text-muted-foreground text-xs">{text}</span>}
          {gap && (
            <span className="mt-1 flex items-center gap-1 text-warning text-xs">
              <TriangleAlert aria-hidden className="size-3.5 shrink-0" />
              {gap}
            </span>
          )}
        </span>
      </button>
      {active + waiting > 0 && (
        <Badge tone="primary" className="-top-2 -right-2 absolute rounded-full">
          {writeFigure(active + waiting)}
          {waiting > 0 && ` (${writeFigure(waiting)} waiting)`}
        </Badge>
      )}
      {canEdit && (
        <IconButton
          icon={X}
          label={`Remove “${node.label || node.type}”`}
          variant="ghost"
          size="icon-sm"
          className="absolute top-2 right-1.5 not-group-hover:not-group-focus-within:out-of-sight"
          onClick={() => onRemove(node.id)}
        />
      )}
    </li>
  )
}
