/*
 * Connects the shared webhook panel and delivery log to this app's own table and events. Listing,
 * switching and removing go through the records defined here, while making an endpoint calls a
 * database function. The state holds the id of the endpoint whose deliveries are on view, set by
 * the panel's log command or after a test.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { DeliveryDialog } from '#core/programs/DeliveryDialog.tsx'
import { testWebhook } from '#core/programs/deliveries.ts'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { usePatternly } from '../parts/usePatternly.ts'

/**
 * Lists are narrowed by workspace_id and show the newest endpoint first.
 */
const webhooks = defineRecords({
  table: 'patternly_webhooks',
  key: 'patternly-webhooks',
  scope: 'workspace_id',
  columns: ['id', 'workspace_id', 'name', 'url', 'events', 'is_active', 'created_at'],
  order: [['created_at', 'desc']],
  messages: { removed: 'Webhook deleted' },
})

/**
 * The values are what is sent to the database as chosen events; the labels are for people. The
 * panel and the delivery log get the same list, so an event is named alike in both.
 */
const events = [
  { value: 'template.created', label: 'Template created' },
  { value: 'template.version_saved', label: 'Version saved' },
  { value: 'template.approved', label: 'Template approved' },
  { value: 'template.published', label: 'Template published' },
  { value: 'run.completed', label: 'Documents of a list are ready' },
  { value: 'run.failed', label: 'A list failed' },
]

/** Other systems that hear of what happens to templates. */
export function Webhooks() {
  const { workspaceId = '' } = usePatternly()
  const { query } = webhooks.useList(workspaceId)
  // Undefined keeps the delivery log shut.
  const [logged, setLogged] = useState<string>()
  return (
    <div className="max-w-3xl">
      <WebhookPanel
        title="Endpoints"
        hint="One tells another system when a template is approved, or a list of documents is ready."
        webhooks={{
          ...query,
          data: query.data?.map(({ is_active, ...webhook }) => ({ ...webhook, isOn: is_active })),
        }}
        events={events}
        usual={['run.completed']}
        onMake={({ name, url, events: chosen }) =>
          write({
            // This write bypasses the records defined above, so the table that it changes has to
            // be named beside it.
            run: () =>
              callDatabase('patternly_make_webhook', {
                p_workspace_id: workspaceId,
                p_name: name,
                p_url: url,
                p_events: chosen,
              }),
            changes: ['patternly_webhooks'],
            success: 'Webhook endpoint created',
          })
        }
        onSwitch={(id, is_active) => webhooks.update({ id, is_active })}
        onTest={async ({ id }) => {
          // Awaited first, so the log opens once the test call is done. If the call rejects, the
          // log stays as it was.
          await testWebhook('juriva', { id, workspace_id: workspaceId })
          setLogged(id)
        }}
        onRemove={webhooks.remove}
        onLog={setLogged}
      />
      {logged && (
        <DeliveryDialog webhookId={logged} events={events} onClose={() => setLogged(undefined)} />
      )}
    </div>
  )
}
