/*
 * Connects the shared webhook panel to the endpoints of the current workspace, and shows the
 * delivery log of one endpoint in a dialog. Rows are reshaped into what the panel expects, and its
 * actions go back to the record set and functions of `webhooks.ts`. Asking for a log stores that
 * endpoint's id, which mounts the dialog; closing it clears the id. The dialog runs its own query,
 * so log rows are fetched only once it is open.
 */
import { CircleCheck, CircleX } from 'lucide-react'
import { useState } from 'react'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Page } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { webhookEvents } from './events.ts'
import {
  createWebhookEndpoint,
  testWebhookDelivery,
  useWebhookLogs,
  webhookEndpoints,
} from './webhooks.ts'

/**
 * Icons by event name, for the badges in the delivery log. The value type includes undefined
 * because a name may have no entry: `tag.removed` can be chosen for a webhook but isn't listed
 * here, so the dialog gives it the 📌 it keeps for such cases.
 */
export const webhookEventStyles: Record<string, { icon: string } | undefined> = {
  'subscriber.created': { icon: '🆕' },
  'subscriber.updated': { icon: '✏️' },
  'subscriber.unsubscribed': { icon: '👋' },
  'campaign.sent': { icon: '📧' },
  'campaign.opened': { icon: '👀' },
  'campaign.clicked': { icon: '🖱️' },
  'campaign.bounced': { icon: '⛔' },
  'tag.added': { icon: '🏷️' },
  'subscriber.tag_added': { icon: '🏷️' },
  'form.submitted': { icon: '📝' },
  'automation.triggered': { icon: '⚡' },
  'automation.completed': { icon: '🏁' },
}

/** Addresses that hear of readers and campaigns. */
export default function WebhookManager() {
  const { workspaceId } = useMarketing()
  const { query } = webhookEndpoints.useList(workspaceId)
  // Id of the endpoint whose log is open, or undefined while none is.
  const [logged, setLogged] = useState<string>()
  // The panel's `name` is stored as `description`. An endpoint with a null or empty description
  // goes by its URL instead. A test sends the first event the endpoint listens to, and
  // `subscriber.created` if it listens to none. What `createWebhookEndpoint` resolves to, the
  // signing secret, is handed back to the panel through `onMake`; the list query doesn't select
  // it, so this is the one time the page gets it.
  return (
    <Page className="[&>*]:max-w-4xl">
      <WebhookPanel
        title="Webhooks"
        hint="One tells your shop or CRM at once who joined and who left."
        webhooks={{
          ...query,
          data: query.data?.map(({ id, url, description, events, is_active }) => ({
            id,
            url,
            name: description || url,
            events,
            isOn: is_active,
          })),
        }}
        events={webhookEvents.map(({ key }) => ({ value: key, label: key }))}
        usual={['subscriber.created', 'subscriber.unsubscribed']}
        onMake={({ name, url, events }) =>
          createWebhookEndpoint({
            workspace_id: workspaceId ?? '',
            url,
            description: name,
            events,
          })
        }
        onSwitch={(id, is_active) => webhookEndpoints.update({ id, is_active })}
        onTest={({ id, events }) =>
          testWebhookDelivery(workspaceId ?? '', id, events[0] ?? 'subscriber.created')
        }
        onRemove={webhookEndpoints.remove}
        onLog={setLogged}
      />
      {logged && (
        <WebhookDeliveryLogDialog webhookId={logged} onClose={() => setLogged(undefined)} />
      )}
    </Page>
  )
}

interface WebhookDeliveryLogDialogProps {
  webhookId: string
  /**
   * Has to unmount the dialog, since that is rendered with `open` fixed to true and can't close by
   * itself.
   */
  onClose: () => void
}

/** How the latest messages to an endpoint went. */
export function WebhookDeliveryLogDialog({ webhookId, onClose }: WebhookDeliveryLogDialogProps) {
  const { workspaceId } = useMarketing()
  // Without a third argument the limit is 50 attempts, newest first, and the list refreshes itself
  // every ten seconds.
  const query = useWebhookLogs(workspaceId, webhookId)
  // The duration is compared with null so that 0 still shows as `0ms`. Status code and error
  // message are left out when they are empty.
  return (
    <Dialog open onOpenChange={onClose} title="Delivery Log">
      <DialogBody className="max-h-[50vh] pb-5">
        <QueryView
          query={query}
          loading={<p className="text-muted-foreground">Loading…</p>}
          empty={<p className="text-muted-foreground">No deliveries yet.</p>}
        >
          {(logs) => (
            <ul className="divide-y">
              {logs.map((log) => (
                <li key={log.id} className="py-2">
                  <p className="flex items-center gap-2">
                    {log.status === 'success' ? (
                      <CircleCheck aria-label="Delivered" className="size-4 text-success" />
                    ) : (
                      <CircleX aria-label="Failed" className="size-4 text-destructive" />
                    )}
                    <Badge tone="outline">
                      {webhookEventStyles[log.event_type]?.icon ?? '📌'} {log.event_type}
                    </Badge>
                    <span className="ml-auto text-muted-foreground text-xs">
                      {relativeTime(log.created_at)}
                    </span>
                  </p>
                  <p className="flex gap-3 pl-6 text-muted-foreground text-xs">
                    {log.response_status && <span>HTTP {log.response_status}</span>}
                    {log.response_time_ms !== null && <span>{log.response_time_ms}ms</span>}
                    {log.error_message && (
                      <span className="min-w-0 truncate text-destructive">{log.error_message}</span>
                    )}
                  </p>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
