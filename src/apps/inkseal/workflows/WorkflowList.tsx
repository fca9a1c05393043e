import { Workflow as WorkflowIcon } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDate } from '#core/ui/dayText.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { capitalize, plural } from '#lib/text.ts'
import type { Workflow } from './workflows.ts'

export type WorkflowFilter = 'all' | 'active' | 'inactive'

interface WorkflowListProps {
  /** Those that the search and the filter leave. */
  workflows: readonly Workflow[]
  selectedId: string | undefined
  search: string
  filter: WorkflowFilter
  onSelect: (id: string) => void
  onSearchChange: (text: string) => void
  onFilterChange: (filter: WorkflowFilter) => void
}

export function WorkflowList({
  workflows,
  selectedId,
  search,
  filter,
  onSelect,
  onSearchChange,
  onFilterChange,
}: WorkflowListProps) {
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <SearchField
        label="Search workflows..."
        value={search}
        onValueChange={onSearchChange}
        className="w-full"
      />
      <SegmentedControl
        label="Which workflows"
        value={filter}
        onValueChange={onFilterChange}
        options={(['all', 'active', 'inactive'] as const).map((value) => ({
          value,
          label: capitalize(value),
        }))}
      />
      {workflows.length === 0 && (
        <Card className="text-center text-muted-foreground">No workflows found</Card>
      )}
      {workflows.map(({ id, name, steps, isActive, description, runsCount, lastRunAt }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === selectedId}
          onClick={() => onSelect(id)}
          className={cn(
            'flex flex-col gap-2 rounded-lg border bg-card p-3 text-left hover:bg-muted',
            id === selectedId && 'border-primary ring-1 ring-primary',
          )}
        >
          <span className="flex items-start gap-2.5">
            <span className="grid size-8 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
              <WorkflowIcon aria-hidden className="size-4" />
            </span>
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{name}</span>
              <span className="text-muted-foreground text-xs">{plural(steps.length, 'step')}</span>
            </span>
            <Badge tone={isActive ? 'success' : 'neutral'}>
              {isActive ? 'Active' : 'Inactive'}
            </Badge>
          </span>
          {description && <span className="line-clamp-2 text-muted-foreground">{description}</span>}
          <span className="flex justify-between text-muted-foreground text-xs">
            {plural(runsCount, 'run')}
            {lastRunAt && <span>{writeDate(lastRunAt)}</span>}
          </span>
        </button>
      ))}
    </div>
  )
}
