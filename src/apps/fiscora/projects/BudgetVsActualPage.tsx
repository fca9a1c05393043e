import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesColumn } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { budgetLevel, hasBudget, percentUsed } from '#lib/projects/budgetUse.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { FinanceLoadingState } from '../kit/states.tsx'
import { type BudgetFilter, ProjectBudgetCard } from './ProjectBudgetCard.tsx'
import { projectFigures, useProjects } from './projects.ts'

const filters: { value: BudgetFilter; label: string }[] = [
  { value: 'all', label: 'All projects' },
  { value: 'warn', label: 'Approaching limit' },
  { value: 'over', label: 'Over budget' },
]

/** Every project that has a budget, with what is used of it. */
export default function BudgetVsActualPage() {
  const { companyId } = useCompanyContext()
  const { open } = useFrame()
  const { projects, query } = useProjects()
  const figures = useQuery(projectFigures(companyId))
  const [filter, setFilter] = useState<BudgetFilter>('all')
  const failed = [query, figures].find(({ data, error }) => !data && error)
  if (failed?.error) {
    return (
      <LoadFailure
        title="The budgets could not be loaded."
        error={failed.error}
        onRetry={failed.refetch}
      />
    )
  }
  if (!query.data) return <FinanceLoadingState label="Loading budgets" />

  const budgeted = projects.filter(hasBudget)
  const isShown = (id: string, project: (typeof projects)[number]) => {
    const { labor_cost = 0, expenses_total = 0 } = figures.data?.[id] ?? {}
    const level = budgetLevel(percentUsed(labor_cost + expenses_total, project), project)
    return filter === 'all' || filter === level
  }
  return (
    <>
      <Toolbar>
        <div>
          <h2 className="font-semibold text-base">Budget vs Actual</h2>
          <p className="text-muted-foreground">{plural(budgeted.length, 'project')} with budgets</p>
        </div>
        {budgeted.length > 0 && (
          <Select
            aria-label="Budget filter"
            className="ml-auto w-44"
            value={filter}
            options={filters}
            onValueChange={setFilter}
          />
        )}
      </Toolbar>
      {budgeted.length === 0 ? (
        <EmptyState
          icon={ChartNoAxesColumn}
          title="No projects with budgets"
          description="Add a budget to a project to track spend"
          actionLabel="Open projects"
          onAction={() => open('projects')}
        />
      ) : budgeted.some((project) => isShown(project.id, project)) ? (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,20rem),1fr))] gap-4">
          {budgeted.map((project) => (
            <ProjectBudgetCard key={project.id} project={project} filter={filter} />
          ))}
        </div>
      ) : (
        <EmptyState
          icon={ChartNoAxesColumn}
          title={
            filter === 'over' ? 'No project is over its budget' : 'No project is near its limit'
          }
        />
      )}
    </>
  )
}
