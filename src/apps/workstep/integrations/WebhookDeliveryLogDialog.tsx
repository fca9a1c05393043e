/*
 * Shows what was delivered to or from one webhook, in a dialog over the list of webhooks. The
 * deliveries are queried by the webhook's id, and QueryView turns them into a failure text, an
 * empty text or a list. An incoming webhook also gets the instructions for calling it.
 */
import { useDeliveries } from '#core/programs/deliveries.ts'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeShortMoment } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { HowToCall } from './HowToCall.tsx'
import type { WorkstepWebhook } from './webhooks.ts'

/**
 * The whole webhook is handed in, as the title needs its name and the instructions its direction.
 */
interface WebhookDeliveryLogDialogProps {
  webhook: WorkstepWebhook
  onClose: () => void
}

export function WebhookDeliveryLogDialog({ webhook, onClose }: WebhookDeliveryLogDialogProps) {
  const query = useDeliveries(webhook.id)
  // The dialog is open for as long as it is mounted, so the parent has to take it away in onClose.
  // A status other than "delivered" or "pending" is coloured as a failure, and the label names it
  // for those who can't see the colour. The error is also the tooltip, because its line is cut off
  // when too long. A delivery that has not arrived has no delivered_at and shows when it was
  // created.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`${webhook.name} — Delivery Log`}
      description="Recent webhook deliveries"
    >
      <DialogBody className="gap-3 pb-4">
        {webhook.direction === 'incoming' && <HowToCall />}
        <QueryView
          query={query}
          failure="The log could not be loaded."
          empty={<p className="text-muted-foreground">No deliveries yet</p>}
        >
          {(logs) => (
            <ul>
              {logs.map(({ id, event, status, status_code, error, delivered_at, created_at }) => (
                <li
                  key={id}
                  title={error ?? undefined}
                  className="flex min-h-9 items-center gap-2 border-b"
                >
                  <span
                    role="img"
                    aria-label={status}
                    className={cn(
                      'size-2 shrink-0 rounded-full',
                      status === 'delivered'
                        ? 'bg-success'
                        : status === 'pending'
                          ? 'bg-warning'
                          : 'bg-destructive',
                    )}
                  />
                  <span className="min-w-0 flex-1 truncate">
                    {event}
                    {error && <span className="text-muted-foreground text-xs"> {error}</span>}
                  </span>
                  {status_code && <span className="text-xs tabular-nums">HTTP {status_code}</span>}
                  <time className="text-muted-foreground text-xs tabular-nums">
                    {writeShortMoment(delivered_at ?? created_at)}
                  </time>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
