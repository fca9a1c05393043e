/*
 * Condenses a deal, its stages and its activities into one flat object of plain facts and day
 * counts. All day counts are measured against a single `now`, so they agree with each other;
 * whether the deal is overdue goes by the local calendar day instead.
 */
import { counted } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { type Activity, type Deal, daysFrom, isOverdue, type Stage } from '#lib/deals/deal.ts'
import { latestOf } from '#lib/deals/health.ts'

/** What a model is told of a deal. The activities are the deal's own. */
export function dealSummary(deal: Deal, stages: readonly Stage[], activities: readonly Activity[]) {
  const now = Date.now()
  // Counts from 0, so the first of five stages is position 0 of 5. A stage that isn't in the list
  // gives -1, and its name becomes “Unknown”.
  const position = stages.findIndex(({ id }) => id === deal.stageId)
  const daysInPipeline = daysFrom(deal.createdAt, now)
  const latest = latestOf(activities)
  // A deal that never changed stage has no such activity; its days in the stage then count from
  // its creation.
  const moved = latestOf(activities.filter(({ type }) => type === 'stage_change'))
  const kinds = Map.groupBy(activities, ({ type }) => type)
  const { title, value, currency, probability, priority, outcome, labels, notes } = deal
  const { contactName, companyName, expectedCloseDate } = deal
  return {
    title,
    value,
    currency,
    probability,
    priority,
    outcome,
    labels,
    contactName,
    companyName,
    notes,
    stageName: stages[position]?.name ?? 'Unknown',
    stagePosition: position,
    totalStages: stages.length,
    daysInPipeline,
    daysInCurrentStage: daysFrom(moved ?? deal.createdAt, now),
    daysSinceLastActivity: latest ? daysFrom(latest, now) : daysInPipeline,
    activityCount: activities.length,
    activitySummary: [...kinds].map(([type, held]) => counted(held.length, type)).join(', '),
    expectedCloseDate,
    isOverdue: isOverdue(deal, localToday()),
  }
}
