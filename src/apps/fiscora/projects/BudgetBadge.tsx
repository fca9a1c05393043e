import { Badge } from '#core/ui/Badge.tsx'
import { alertThreshold, type BudgetedProject, budgetLevel } from '#lib/projects/budgetUse.ts'

interface BudgetBadgeProps {
  project: BudgetedProject
  percent: number
}

/** Warns of a budget that is nearly or wholly used, unless that was switched off. */
export function BudgetBadge({ project, percent }: BudgetBadgeProps) {
  const level = budgetLevel(percent, project)
  if (level === 'ok' || project.budget_alert_enabled === false) return null
  return level === 'over' ? (
    <Badge tone="destructive">Over Budget</Badge>
  ) : (
    <Badge tone="warning">{alertThreshold(project)}%+ Used</Badge>
  )
}
