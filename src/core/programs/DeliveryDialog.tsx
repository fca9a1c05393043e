import { Badge } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useDeliveries } from './deliveries.ts'

const tones = { delivered: 'success', failed: 'destructive', pending: 'neutral' } as const

interface DeliveryDialogProps {
  webhookId: string
  /** What the app calls its events. */
  events: readonly { value: string; label: string }[]
  onClose: () => void
}

/** How the latest messages of a webhook went. */
export function DeliveryDialog({ webhookId, events, onClose }: DeliveryDialogProps) {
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
