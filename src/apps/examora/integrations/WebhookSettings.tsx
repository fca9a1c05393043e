/*
 * Lets a workspace set up the webhooks that report its events to other systems. The list, the
 * switch and the removal go through the `webhooks` records, while making and testing one call
 * functions of the database. The shared panel does the display and hands each action back through
 * a callback.
 */
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { useExamora } from '../parts/useExamora.ts'

/**
 * `is_active` is the name in the table; the panel knows it as `isOn`, so it is renamed on the way
 * there and written back under its own name by `onSwitch`.
 */
const webhooks = defineRecords({
  table: 'examora_webhooks',
  key: 'examora-webhooks',
  scope: 'workspace_id',
  columns: ['id', 'workspace_id', 'name', 'url', 'events', 'is_active', 'created_at'],
  order: [['created_at', 'desc']],
  messages: { removed: 'Webhook deleted' },
})

/**
 * The values are the names that go to the database as `p_events`, so changing one takes a change
 * there too. The labels can be reworded freely.
 */
export const webhookEvents = [
  { value: 'assessment.created', label: 'Assessment created' },
  { value: 'assessment.published', label: 'First people invited to an assessment' },
  { value: 'candidate.invited', label: 'Candidate invited' },
  { value: 'candidate.started', label: 'Candidate has begun' },
  { value: 'candidate.submitted', label: 'Candidate is done' },
  { value: 'result.graded', label: 'Result complete' },
  { value: 'result.reviewed', label: 'Result reviewed' },
  { value: 'result.exported', label: 'Results exported' },
]

/** Other systems that hear of candidates and their results. */
export default function WebhookSettings() {
  const { workspaceId } = useExamora()
  const { query } = webhooks.useList(workspaceId)
  return (
    <WebhookPanel
      title="Webhooks"
      hint="One tells another system, such as your applicant tracking, of each result."
      webhooks={{
        ...query,
        data: query.data?.map(({ is_active, ...webhook }) => ({ ...webhook, isOn: is_active })),
      }}
      events={webhookEvents}
      usual={['result.graded']}
      onMake={({ name, url, events }) =>
        write({
          // This does not go through `webhooks`, so `changes` has to name the table that the new
          // row lands in.
          run: () =>
            callDatabase('examora_make_webhook', {
              p_workspace_id: workspaceId,
              p_name: name,
              p_url: url,
              p_events: events,
            }),
          changes: ['examora_webhooks'],
          success: 'Webhook endpoint created',
        })
      }
      onSwitch={(id, is_active) => webhooks.update({ id, is_active })}
      onTest={({ id }) =>
        write({
          // A test touches the deliveries and not the webhook itself, which is why another table
          // is named here.
          run: () => callDatabase('examora_try_webhook', { p_id: id }),
          changes: ['webhook_deliveries'],
          success: 'Test sent',
        })
      }
      onRemove={webhooks.remove}
    />
  )
}
