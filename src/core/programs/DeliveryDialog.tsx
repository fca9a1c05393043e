import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { nextTry, useDeliveries } from './deliveries.ts'

const states: Record<string, { label: string; tone: Tone }> = {
  delivered: { label: 'Delivered', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
  pending: { label: 'Pending', tone: 'neutral' },
}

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
  const settled = query.data?.filter(({ status }) => status !== 'pending') ?? []
  const arrived = settled.filter(({ status }) => status === 'delivered').length
  return (
    <Dialog
      open
      isLive
      size="md"
      onOpenChange={onClose}
      title="Latest messages"
      description={
        settled.length > 0 &&
        `${Math.floor((100 * arrived) / settled.length)}% arrived: ${arrived} of ${settled.length}`
      }
    >
      <DialogBody className="pb-5">
        <QueryView
          query={query}
          failure="The messages could not be loaded."
          empty={<p className="text-muted-foreground">Nothing was sent yet.</p>}
        >
          {(rows) => (
            <ul className="divide-y">
              {rows.map((delivery) => {
                const { id, event, status, status_code, error, answer, attempts, created_at } =
                  delivery
                const next = nextTry(delivery)
                return (
                  <li key={id} className="flex flex-col gap-1.5 py-2">
                    <div className="flex items-center gap-2">
                      <span className="min-w-0 flex-1 truncate">
                        {events.find(({ value }) => value === event)?.label ?? 'Test'}
                      </span>
                      {status_code && <Badge>{status_code}</Badge>}
                      <Badge tone={states[status]?.tone}>{states[status]?.label ?? status}</Badge>
                    </div>
                    {error && <p className="wrap-anywhere text-destructive text-xs">{error}</p>}
                    {answer && (
                      <pre className="max-h-24 overflow-auto whitespace-pre-wrap break-all rounded-md bg-muted px-2 py-1 text-xs">
                        {answer}
                      </pre>
                    )}
                    <p className="text-muted-foreground text-xs">
                      {[
                        moment(created_at),
                        `Attempts: ${attempts}`,
                        next && `Next retry ${moment(next)}`,
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </p>
                  </li>
                )
              })}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
