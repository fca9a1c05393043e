/*
 * Lists the webhooks of the current workspace and passes what is done in the panel on to the
 * database. New endpoints and trial messages go through database functions, while switching and
 * deleting change the records directly. One piece of state, the id of the webhook whose deliveries
 * are looked at, decides whether the dialog is open, and both a trial and the panel's log action
 * set it.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { DeliveryDialog } from '#core/programs/DeliveryDialog.tsx'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { useInquira } from '../parts/useInquira.ts'

const webhooks = defineRecords({
  table: 'inquira_webhooks',
  key: 'inquira-webhooks',
  scope: 'workspace_id',
  columns: ['id', 'workspace_id', 'name', 'url', 'events', 'is_active', 'created_at'],
  order: [['created_at', 'desc']],
  messages: { removed: 'Webhook deleted' },
})

/**
 * The same list names the events in the panel and in the delivery dialog. The values are what is
 * handed over as `p_events`, so changing one changes what new webhooks ask for, whereas a label is
 * only shown.
 */
const events = [
  { value: 'submission.created', label: 'Somebody answered' },
  { value: 'submission.partial', label: 'Somebody stopped before the end' },
  { value: 'form.published', label: 'Form published' },
  { value: 'form.closed', label: 'Form closed' },
]

/** Addresses of other systems that hear of answers to the forms of whoever added them. */
export default function WebhooksView() {
  const { workspaceId = '' } = useInquira()
  const { query } = webhooks.useList(workspaceId)
  // Holds an id rather than a copy of the row; undefined means that no dialog is open.
  const [logged, setLogged] = useState<string>()
  return (
    <Page className="[&>*]:w-full [&>*]:max-w-3xl">
      <PageHeader
        title="Webhooks"
        description="Other systems hear at once when people answer your forms. A message that doesn’t arrive is sent again."
      />
      <WebhookPanel
        title="Endpoints"
        hint="One tells another system of each answer."
        webhooks={{
          ...query,
          data: query.data?.map(({ is_active, ...webhook }) => ({ ...webhook, isOn: is_active })),
        }}
        events={events}
        usual={['submission.created']}
        onMake={({ name, url, events: chosen }) =>
          write({
            run: () =>
              callDatabase('inquira_make_webhook', {
                p_workspace_id: workspaceId,
                p_name: name,
                p_url: url,
                p_events: chosen,
              }),
            changes: ['inquira_webhooks'],
            success: 'Webhook endpoint created',
          })
        }
        onSwitch={(id, is_active) => webhooks.update({ id, is_active })}
        onTest={async ({ id }) => {
          // The trial is waited for before the dialog opens, and names `webhook_deliveries` as
          // changed, since it touches the log and not the webhook itself.
          await write({
            run: () => callDatabase('inquira_try_webhook', { p_id: id }),
            changes: ['webhook_deliveries'],
          })
          setLogged(id)
        }}
        onRemove={webhooks.remove}
        onLog={setLogged}
      />
      {logged && (
        <DeliveryDialog events={events} webhookId={logged} onClose={() => setLogged(undefined)} />
      )}
    </Page>
  )
}
