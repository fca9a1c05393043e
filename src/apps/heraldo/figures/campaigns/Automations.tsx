/*
 * Sums up the automations of a workspace and leads on to each of them. One performance query feeds
 * everything: the figures on top, the advice, the two breakdowns and the table. When there are no
 * automations at all, a hint with a button to the automations page takes the place of all this.
 * The table borrows its columns from the automation list, so a change to those columns shows here
 * too.
 */
import { Workflow } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { adviceOf } from '#lib/advice.ts'
import { automationColumns } from '../../automations/AutomationList.tsx'
import { useAutomationPerformance } from '../../automations/automationPerformance.ts'
import { automationStatus } from '../../automations/automationStatus.ts'
import { triggers } from '../../automations/TriggerFields.tsx'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { BarList, count } from '../parts/pieces.tsx'

/** What runs by itself: how many readers it takes along, and how many come to its end. */
export default function Automations() {
  const { workspaceId } = useMarketing()
  // Takes a path within the app: "automations" for the whole list, "automation/" and an id for a
  // single one.
  const { open } = useFrame()
  const query = useAutomationPerformance(workspaceId)
  return (
    <QueryView
      query={query}
      isEmpty={({ totalAutomations }) => totalAutomations === 0}
      empty={
        <EmptyState
          icon={Workflow}
          title="Nothing runs by itself yet"
          description="Welcome new readers with a series of mails, and see here how many read to its end."
          actionLabel="Open automations"
          onAction={() => open('automations')}
        />
      }
    >
      {(all) => {
        // Either can be null. The advice texts are built before their conditions are looked at,
        // which is why they read top?.name and worst?.name although the conditions already ask for
        // null.
        const { topPerformer: top, worstPerformer: worst } = all
        // Praise and worry both need at least 20 entries, so that a handful of readers decides
        // nothing. A worst automation with 25 entries and 15% meets its rule; with 19 entries, or
        // at exactly 20%, it does not. In the breakdowns, count is renamed to value so that it
        // does not hide the imported count formatter, and a trigger without a known label is shown
        // by its raw name.
        return (
          <>
            <FigureRow>
              <Figure
                label="Running"
                value={all.activeAutomations}
                detail={`of ${all.totalAutomations}`}
              />
              <Figure label="Came in" value={count(all.totalEntries)} />
              <Figure
                label="Reached the end"
                value={count(all.totalCompleted)}
                detail={`${all.avgConversionRate}% on average`}
              />
              <Figure label="Failed" value={count(all.totalFailed)} />
            </FigureRow>
            <AdviceList
              advice={adviceOf([
                [
                  all.totalFailed > 0,
                  'warning',
                  undefined,
                  `${count(all.totalFailed)} readers are stuck on a step that failed. Open the automation to see which.`,
                ],
                [
                  top !== null && top.totalEntries >= 20,
                  'success',
                  undefined,
                  `“${top?.name}” takes ${top?.conversionRate}% of its readers to the end.`,
                ],
                [
                  worst !== null && worst.totalEntries >= 20 && worst.conversionRate < 20,
                  'info',
                  undefined,
                  `“${worst?.name}” loses most of its readers on the way. Try fewer steps, or shorter waits.`,
                ],
              ])}
            />
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
              <BarList
                title="Where they stand"
                items={all.statusBreakdown.map(({ status, count: value }) => ({
                  id: status,
                  value,
                  label: automationStatus(status).label,
                }))}
              />
              <BarList
                title="What begins them"
                items={all.triggerBreakdown.map(({ trigger, count: value }) => ({
                  id: trigger,
                  value,
                  label: triggers.find((each) => each.value === trigger)?.label ?? trigger,
                }))}
              />
            </div>
            <DataTable
              label="Automations"
              columns={automationColumns}
              rows={all.automations}
              rowId={({ id }) => id}
              onOpen={({ id }) => open(`automation/${id}`)}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}
