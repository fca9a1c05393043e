import { Pencil, Plus, RotateCw, Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { eventLabel } from '#lib/ledger/financeEvents.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { WebhookDialog } from './WebhookDialog.tsx'
import { type FinanceWebhook, testWebhook, useWebhookLog, webhooks } from './webhooks.ts'

const statuses: Record<string, { label: string; tone: 'success' | 'warning' | 'destructive' }> = {
  pending: { label: 'On its way', tone: 'warning' },
  delivered: { label: 'Delivered', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
}

/** Addresses of other systems that hear at once what happens in the books. */
export function Webhooks() {
  const { companyId } = useCompanyContext()
  const confirm = useConfirm()
  const { query } = webhooks.useList(companyId)
  const [edited, setEdited] = useState<FinanceWebhook | 'new'>()

  const remove = async ({ id, name }: FinanceWebhook) => {
    const isSure = await confirm({
      title: `Delete the webhook “${name}”?`,
      description: 'Its address hears nothing more.',
      confirmLabel: 'Delete',
    })
    if (isSure) void webhooks.remove(id)
  }

  return (
    <>
      <QueryView
        query={query}
        failure="The webhooks could not be loaded."
        empty={
          <p className="text-muted-foreground">
            A webhook tells another system at once when something happens in the books.
          </p>
        }
      >
        {(rows) => (
          <SettingList>
            {rows.map((webhook) => (
              <div key={webhook.id} className="flex items-center gap-2">
                <Switch
                  aria-label={`${webhook.name} is on`}
                  checked={webhook.is_active}
                  onCheckedChange={(is_active) =>
                    void webhooks.update({ id: webhook.id, is_active })
                  }
                />
                <div className="min-w-0 flex-1 pl-1">
                  <p className="truncate font-medium">{webhook.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {webhook.url || 'No address'} · {webhook.events.map(eventLabel).join(', ')}
                  </p>
                </div>
                <IconButton
                  icon={Send}
                  label={`Send ${webhook.name} a test`}
                  disabled={!webhook.url}
                  onClick={() => testWebhook(webhook.id)}
                />
                <IconButton
                  icon={Pencil}
                  label={`Edit ${webhook.name}`}
                  onClick={() => setEdited(webhook)}
                />
                <IconButton
                  icon={Trash2}
                  label={`Delete ${webhook.name}`}
                  onClick={() => remove(webhook)}
                />
              </div>
            ))}
          </SettingList>
        )}
      </QueryView>
      <Button variant="outline" className="mt-4" onClick={() => setEdited('new')}>
        <Plus aria-hidden /> Add webhook
      </Button>
      <div className="mt-4">
        <WebhookGuide />
      </div>
      <Deliveries companyId={companyId} />
      {edited && companyId && (
        <WebhookDialog
          companyId={companyId}
          webhook={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

function Deliveries({ companyId }: { companyId: string | null }) {
  const { data = [], refetch } = useWebhookLog(companyId)
  const { moment } = useFinanceFormats()
  if (data.length === 0) return null
  return (
    <section className="mt-6">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Latest messages</h3>
        <IconButton icon={RotateCw} label="Look again" onClick={() => refetch()} />
      </div>
      <div className="mt-2">
        <SettingList>
          {data.map(({ id, webhook, event, status, status_code, error, created_at }) => (
            <div key={id} className="flex items-center gap-3">
              <div className="min-w-0 flex-1">
                <p className="truncate">
                  {eventLabel(event)} · {webhook}
                </p>
                <p className="truncate text-muted-foreground text-xs">
                  {[moment(created_at), status_code && `answer ${status_code}`, error]
                    .filter(Boolean)
                    .join(' · ')}
                </p>
              </div>
              <StatusBadge tone={statuses[status]?.tone}>{statuses[status]?.label}</StatusBadge>
            </div>
          ))}
        </SettingList>
      </div>
    </section>
  )
}
