import { ArrowDown, ArrowUp, ChevronDown, ChevronUp, Pencil, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { WorkflowStep } from '#lib/signing/workflowSteps.ts'
import { useInksealTemplates } from '../records/templates.ts'
import { WORKFLOW_STEP_TYPES } from './stepTypes.ts'

interface WorkflowStepEditorProps {
  step: WorkflowStep
  index: number
  count: number
  onMove: (index: number, direction: 'up' | 'down') => void
  onEdit: (step: WorkflowStep) => void
  onRemove: (id: string) => void
}

const mostSettings = 3

/** One row of the step builder. */
export function WorkflowStepEditor({
  step,
  index,
  count,
  onMove,
  onEdit,
  onRemove,
}: WorkflowStepEditorProps) {
  const { label, description, config, conditionBranches, errorHandling } = step
  const look = WORKFLOW_STEP_TYPES[step.type]
  const { currentWorkspace } = useWorkspace()
  const { templates } = useInksealTemplates(currentWorkspace?.id)
  const settings = Object.entries(config).map(([name, value]) => {
    const template = name === 'template' && templates.find(({ id }) => id === value)
    return [name, template ? template.name : value] as const
  })
  const moves = [
    ['up', index === 0, ChevronUp],
    ['down', index === count - 1, ChevronDown],
  ] as const
  const Icon = look?.icon ?? ArrowUp
  return (
    <li className="flex flex-col items-center">
      <div className="flex w-full items-start gap-3 rounded-lg border bg-card p-3">
        <div className="flex flex-col">
          {moves.map(([direction, isEnd, Arrow]) => (
            <button
              key={direction}
              type="button"
              aria-label={`Move ${label} ${direction}`}
              disabled={isEnd}
              onClick={() => onMove(index, direction)}
              className="grid size-5 place-items-center rounded-sm text-muted-foreground hover:bg-accent hover:text-foreground disabled:invisible"
            >
              <Arrow aria-hidden className="size-4" />
            </button>
          ))}
        </div>
        <span
          className={cn(
            'grid size-9 shrink-0 place-items-center rounded-md bg-accent',
            look?.color,
          )}
        >
          <Icon aria-hidden className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-center gap-2">
            <span className="truncate font-medium">{label}</span>
            {look?.label !== label && <Badge tone="outline">{look?.label ?? step.type}</Badge>}
          </div>
          {description && <p className="truncate text-muted-foreground">{description}</p>}
          <div className="mt-1 flex flex-wrap gap-1 empty:hidden">
            {settings.slice(0, mostSettings).map(
              ([name, value]) =>
                value && (
                  <Badge key={name} className="max-w-72">
                    <span className="truncate">
                      {name}: {value}
                    </span>
                  </Badge>
                ),
            )}
            {settings.length > mostSettings && (
              <Badge>+{settings.length - mostSettings} more</Badge>
            )}
            {conditionBranches?.map((branch, i) => (
              <Badge key={branch.label} tone={i === 0 ? 'success' : 'destructive'}>
                {branch.label}
              </Badge>
            ))}
            {errorHandling && errorHandling !== 'stop' && (
              <Badge tone="warning">On error: {errorHandling}</Badge>
            )}
          </div>
        </div>
        <IconButton
          icon={Pencil}
          label={`Edit ${label}`}
          size="icon-sm"
          onClick={() => onEdit(step)}
        />
        <IconButton
          icon={Trash2}
          label={`Remove ${label}`}
          size="icon-sm"
          onClick={() => onRemove(step.id)}
        />
      </div>
      {index < count - 1 && <ArrowDown aria-hidden className="my-1 size-4 text-muted-foreground" />}
    </li>
  )
}
