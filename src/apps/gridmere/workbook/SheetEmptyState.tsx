import {
  CalendarDays,
  ChartColumn,
  ListFilter,
  type LucideIcon,
  Sigma,
  SquareKanban,
  Users,
} from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'

const features: [icon: LucideIcon, label: string, description: string][] = [
  [Sigma, 'Formulas', 'Figures that follow their cells'],
  [ListFilter, 'Filters and views', 'Keep the rows that matter now'],
  [SquareKanban, 'Boards', 'Move cards from stage to stage'],
  [CalendarDays, 'Calendars', 'Dates where you look for them'],
  [ChartColumn, 'Charts', 'See how it adds up'],
  [Users, 'Together', 'Everyone works in the same rows'],
]

interface SheetEmptyStateProps {
  canEdit: boolean
  onAddTable: () => Promise<void>
  onAddShowcase: (kind?: 'features' | 'startups') => Promise<void>
}

/** A workbook without tables; its tab bar stands below. */
export function SheetEmptyState({ canEdit, onAddTable, onAddShowcase }: SheetEmptyStateProps) {
  return (
    <div className="grid min-h-0 flex-1 place-content-center gap-6 overflow-y-auto p-6 text-center">
      <div>
        <h2 className="font-semibold text-lg">No data tables yet</h2>
        <p className="mt-1 text-muted-foreground">
          Add a table to start working with data, or load a pre-built showcase to explore features.
        </p>
      </div>
      <ul className="grid max-w-2xl grid-cols-3 gap-3 text-left">
        {features.map(([Icon, label, description]) => (
          <li key={label} className="rounded-lg border p-3">
            <Icon aria-hidden className="size-4 text-primary" />
            <p className="mt-2 font-medium">{label}</p>
            <p className="text-muted-foreground text-xs">{description}</p>
          </li>
        ))}
      </ul>
      {canEdit && (
        <div className="flex justify-center gap-2">
          <Button onClick={onAddTable}>Add Table</Button>
          <Button variant="outline" onClick={() => onAddShowcase()}>
            Try Showcase
          </Button>
          <Button variant="outline" onClick={() => onAddShowcase('startups')}>
            Startup showcase
          </Button>
        </div>
      )}
    </div>
  )
}
