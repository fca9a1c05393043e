/*
 * Describes campaign goals as data and leaves the list and forms to the shared register view. The
 * records definition ties the goals table to a workspace; the register adds fields and statuses on
 * top of it. The page reads the same records itself to write a few insights above the list.
 */
import { Target } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { localToday } from '#lib/day.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { goalInsights, goalMetrics } from './goals.ts'

/**
 * Goals are kept per workspace and listed newest first.
 */
const goals = defineRecords({
  table: 'heraldo_campaign_goals',
  key: 'heraldo-goals',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Goal created', updated: 'Goal updated', removed: 'Goal deleted' },
})

/**
 * The metric starts as open_rate and the amount reached so far as 0; both can be changed in the
 * form, and nothing here computes the progress from real sends. Marking a goal as achieved names
 * achieved_at as its stamp, while the other two statuses name none.
 */
const register = defineRegister<Row<'heraldo_campaign_goals'>>({
  id: 'goal',
  noun: 'goal',
  icon: Target,
  hint: 'What a campaign should reach, and by when.',
  records: goals,
  fields: [
    { key: 'campaign_name', label: 'Campaign', required: true },
    {
      key: 'metric',
      label: 'What counts',
      kind: 'choice',
      required: true,
      initial: 'open_rate',
      choices: optionsOf(goalMetrics),
    },
    { key: 'target_value', label: 'Target', kind: 'number', required: true, width: 90 },
    { key: 'current_value', label: 'So far', kind: 'number', initial: '0', width: 90 },
    {
      key: 'unit',
      label: 'Progress',
      form: false,
      width: 120,
      // This column uses the unit key but draws a bar from two other fields, which is why it is
      // kept out of the form. With 10 reached of 40 the bar gets 0.25; a target of 0 or none gives
      // 0 rather than a division by zero.
      cell: ({ current_value, target_value }) => (
        <Bar fraction={target_value ? current_value / target_value : 0} />
      ),
    },
    { key: 'deadline', label: 'Deadline', kind: 'day', width: 120 },
    { key: 'notes', label: 'Notes', kind: 'long', list: 'more' },
  ],
  statuses: {
    column: 'status',
    values: {
      in_progress: { label: 'In progress', tone: 'primary', verb: 'Take up again' },
      achieved: {
        label: 'Achieved',
        tone: 'success',
        verb: 'Mark as achieved',
        stamps: 'achieved_at',
      },
      missed: { label: 'Missed', tone: 'destructive', verb: 'Mark as missed' },
    },
  },
})

/** What campaigns should reach, and how far they are. */
export default function GoalList() {
  const { workspaceId, canEdit } = useMarketing()
  // The rows feed only the insights; RegisterView gets the register and the workspace id, not
  // these rows.
  const { rows, query } = goals.useList(workspaceId)
  // The insights wait for loaded data, so an empty list isn't judged while the query is still
  // running. Today's local date is passed in with the goals. Each sentence is its own React key,
  // so two insights with the same wording would clash.
  return (
    <>
      {query.data && (
        <ul className="text-muted-foreground">
          {goalInsights(rows, localToday()).map((insight) => (
            <li key={insight}>{insight}</li>
          ))}
        </ul>
      )}
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
    </>
  )
}
