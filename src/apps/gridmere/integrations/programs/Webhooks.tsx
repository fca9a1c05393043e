import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { WebhookPanel } from '#core/programs/WebhookPanel.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { sheetEvents } from '#lib/databases/sheetPermissions.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { newSecret, useGridmereWebhooks } from './webhooks.ts'

const eventLabels: Record<string, string> = {
  'row.created': 'Rows added',
  'row.updated': 'Rows changed',
  'row.deleted': 'Rows deleted',
  test: 'Test',
}

const statuses: Record<string, { label: string; tone: 'success' | 'warning' | 'destructive' }> = {
  pending: { label: 'On its way', tone: 'warning' },
  delivered: { label: 'Delivered', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
}

/** Addresses of other systems that hear of this tab's changes, whoever makes them. */
export function Webhooks() {
  const { databaseId, workspaceId } = useSheet()
  const store = useGridmereWebhooks(databaseId, workspaceId)
  const { webhooks, logs, query } = store
  return (
    <div className="flex flex-col gap-5">
      <WebhookPanel
        title="Webhooks of this tab"
        hint="One tells another system at once when rows of this tab change."
        webhooks={{
          ...query,
          data: query.data?.map(({ enabled, ...webhook }) => ({ ...webhook, isOn: enabled })),
        }}
        events={sheetEvents.map((value) => ({ value, label: eventLabels[value] ?? value }))}
        usual={sheetEvents}
        onMake={async (asked) => {
          const secret = newSecret()
          await store.createWebhook({ ...asked, secret })
          return secret
        }}
        onSwitch={(webhookId, enabled) => store.toggleWebhook({ webhookId, enabled })}
        onTest={({ id }) => store.testWebhook(id)}
        onRemove={store.deleteWebhook}
      />
      {logs.length > 0 && (
        <SettingList title="Latest messages">
          {logs.map(({ id, webhook_id, event, status, status_code, error, created_at }) => (
            <div key={id} className="flex items-center gap-3">
              <div className="min-w-0 flex-1">
                <p className="truncate">
                  {eventLabels[event ?? ''] ?? event} ·{' '}
                  {webhooks.find((webhook) => webhook.id === webhook_id)?.name}
                </p>
                <p className="truncate text-muted-foreground text-xs">
                  {[
                    created_at && writeMoment(created_at),
                    status_code && `answer ${status_code}`,
                    error,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </p>
              </div>
              <StatusBadge tone={statuses[status ?? '']?.tone}>
                {statuses[status ?? '']?.label}
              </StatusBadge>
            </div>
          ))}
        </SettingList>
      )}
    </div>
  )
}
