/*
 * Draws one webhook as a row: its direction, name, failures and address, then its actions. An
 * incoming one offers its address for copying, an outgoing one a test message; log, deletion and
 * the switch are there for both. Apart from copying and testing, the row does nothing itself but
 * calls its parent, which owns the changes and the dialogs.
 */
import { ArrowDownLeft, ArrowUpRight, Copy, ListChecks, Send, Trash2 } from 'lucide-react'
import { testWebhook } from '#core/programs/deliveries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { incomingWebhookUrl, type WorkstepWebhook } from './webhooks.ts'

/**
 * onToggle gets the state that is wanted, not the present one. onView gets the whole webhook,
 * because the log dialog shows more than its id.
 */
interface WebhookRowProps {
  webhook: WorkstepWebhook
  onToggle: (id: string, isActive: boolean) => void
  onDelete: (id: string) => void
  onView: (webhook: WorkstepWebhook) => void
}

export function WebhookRow({ webhook, onToggle, onDelete, onView }: WebhookRowProps) {
  const { id, name, direction, url, is_active, failure_count } = webhook
  // Whatever is not "incoming" is treated as outgoing.
  const isIncoming = direction === 'incoming'
  const Icon = isIncoming ? ArrowDownLeft : ArrowUpRight
  // An incoming address is not stored but built from the id. An outgoing one is the url column,
  // which may be null; then the line for it is left out.
  const address = isIncoming ? incomingWebhookUrl(id) : url
  // The switch shows is_active as it stands in the row handed in and keeps no state of its own, so
  // it moves when the parent passes a changed row.
  return (
    <li className="flex min-h-14 items-center gap-3 border-b px-3 last:border-b-0">
      <span
        className={cn(
          'grid size-8 shrink-0 place-items-center rounded-md',
          isIncoming ? 'bg-success-tint text-success' : 'bg-primary-tint text-primary',
        )}
      >
        <Icon aria-label={isIncoming ? 'Incoming' : 'Outgoing'} className="size-4" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{name}</span>
          {failure_count > 0 && <Badge tone="destructive">{failure_count} failures</Badge>}
        </span>
        {address && <code className="block truncate text-muted-foreground text-xs">{address}</code>}
      </span>
      {isIncoming && address && (
        <IconButton
          icon={Copy}
          size="icon-sm"
          label="Copy address"
          onClick={() => copyText(address, 'Webhook URL copied')}
        />
      )}
      {!isIncoming && (
        <IconButton
          icon={Send}
          size="icon-sm"
          label="Send a test"
          onClick={() => testWebhook('workstep', webhook)}
        />
      )}
      <IconButton
        icon={ListChecks}
        size="icon-sm"
        label="Delivery log"
        onClick={() => onView(webhook)}
      />
      <IconButton
        icon={Trash2}
        size="icon-sm"
        label={`Delete ${name}`}
        onClick={() => onDelete(id)}
      />
      <Switch
        aria-label={`${name} is on`}
        checked={is_active}
        onCheckedChange={(isOn) => onToggle(id, isOn)}
      />
    </li>
  )
}
