import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { budgetLevel } from '#lib/projects/budgetUse.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { BudgetBadge } from './BudgetBadge.tsx'
import { budgetColors } from './budgetColors.ts'
import { type FinanceProject, useProjectFinancials } from './projects.ts'

export type BudgetFilter = 'all' | 'warn' | 'over'

interface ProjectBudgetCardProps {
  project: FinanceProject
  filter: BudgetFilter
}

/** A project's cost against its budget, while the filter lets it through. */
export function ProjectBudgetCard({ project, filter }: ProjectBudgetCardProps) {
  const { money, figure } = useFinanceFormats()
  const { open } = useFrame()
  const { financials, pctUsed } = useProjectFinancials(project.id, project.budget)
  const level = budgetLevel(pctUsed, project)
  if (filter !== 'all' && filter !== level) return null
  const figures = financials && [
    ['Labor', money(financials.labor_cost), `${figure(financials.logged_hours, 1)}h logged`],
    ['Expenses', money(financials.expenses_total)],
    ['Invoiced', money(financials.invoiced_total)],
  ]
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <button
            type="button"
            onClick={() => open(`projects/${project.id}`)}
            className="block max-w-full truncate font-semibold hover:underline"
          >
            {project.name}
          </button>
          <p className="truncate text-muted-foreground text-xs">
            {project.contact_name ?? 'No customer'}
          </p>
        </div>
        <BudgetBadge project={project} percent={pctUsed} />
      </header>
      {!financials || !figures ? (
        <Skeleton className="h-20" />
      ) : (
        <>
          <div className="grid gap-1.5">
            <p className="flex items-baseline justify-between gap-3 tabular-nums">
              <span className="text-muted-foreground">Budget</span>
              <span>
                <span className="font-medium">{money(financials.actualCost)}</span>
                <span className="text-muted-foreground"> / {money(project.budget ?? 0)}</span>
              </span>
            </p>
            <Bar fraction={pctUsed / 100} color={budgetColors[level]} />
            <p className="text-muted-foreground text-xs tabular-nums">{figure(pctUsed, 1)}% used</p>
          </div>
          <dl className="grid grid-cols-3 max-sm:grid-cols-2 gap-3 border-t pt-3">
            {figures.map(([label, value, detail]) => (
              <div key={label} className="min-w-0">
                <dt className="text-muted-foreground text-xs">{label}</dt>
                <dd title={value} className="truncate font-medium tabular-nums">
                  {value}
                </dd>
                {detail && <dd className="text-muted-foreground text-xs">{detail}</dd>}
              </div>
            ))}
          </dl>
        </>
      )}
    </Card>
  )
}
