import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useDeliveries } from '#core/programs/deliveries.ts'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useInquira } from '../parts/useInquira.ts'

const webhooks = defineRecords({
  table: 'inquira_webhooks',
  key: 'inquira-webhooks',
  scope: 'workspace_id',
  columns: ['id', 'workspace_id', 'name', 'url', 'events', 'is_active', 'created_at'],
  order: [['created_at', 'desc']],
  messages: { removed: 'Webhook deleted' },
})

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
          await write({
            run: () => callDatabase('inquira_try_webhook', { p_id: id }),
            changes: ['webhook_deliveries'],
          })
          setLogged(id)
        }}
        onRemove={webhooks.remove}
        onLog={setLogged}
      />
      {logged && <Deliveries webhookId={logged} onClose={() => setLogged(undefined)} />}
    </Page>
  )
}

const tones = { delivered: 'success', failed: 'destructive', pending: 'neutral' } as const

function Deliveries({ webhookId, onClose }: { webhookId: string; onClose: () => void }) {
  const query = useDeliveries(webhookId)
  const { moment } = useNotation()
  return (
    <Dialog open isLive size="md" onOpenChange={onClose} title="Latest messages">
      <DialogBody>
        <QueryView
          query={query}
          failure="The messages could not be loaded."
          empty={<p className="text-muted-foreground">Nothing was sent yet.</p>}
        >
          {(rows) => (
            <ul className="divide-y">
              {rows.map(({ id, event, status, status_code, error, created_at }) => (
                <li key={id} className="flex items-center gap-3 py-2">
                  <span className="min-w-0 flex-1">
                    <span className="block">
                      {events.find(({ value }) => value === event)?.label ?? 'Test'}
                    </span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {[moment(created_at), status_code && `answer ${status_code}`, error]
                        .filter(Boolean)
                        .join(' · ')}
                    </span>
                  </span>
                  <Badge tone={tones[status as keyof typeof tones] ?? 'neutral'}>{status}</Badge>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
