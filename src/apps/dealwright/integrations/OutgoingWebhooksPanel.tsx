/*
 * Lists the outgoing webhooks and lets people add, switch, test and delete them. The panel itself
 * remembers just which webhook is unfolded and whether the dialog is open; the webhooks come from
 * the query, and changes go through the functions of webhooks.ts. Deliveries are asked for when a
 * webhook is unfolded, because the list that queries them is mounted then.
 */
import {
  ChevronDown,
  ChevronUp,
  CircleAlert,
  CircleCheck,
  Plus,
  Send,
  Trash2,
  TriangleAlert,
  Webhook,
} from 'lucide-react'
import { useState } from 'react'
import { testWebhook, useDeliveries } from '#core/programs/deliveries.ts'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useCrm } from '../records/crm.ts'
import { SectionFrame } from './cards.tsx'
import {
  createWebhook,
  dealwrightWebhookEvents,
  deleteWebhook,
  updateWebhook,
  webhooks,
} from './webhooks.ts'

/**
 * One row of the query, without the undefined that stands for data not yet loaded.
 */
type Listed = NonNullable<ReturnType<typeof webhooks.useList>['query']['data']>[number]

/** Addresses of other systems that hear of deals. */
export function OutgoingWebhooksPanel() {
  const { workspaceId = '' } = useCrm()
  const { query } = webhooks.useList(workspaceId)
  // The dialog is mounted only while this is true, so it opens with blank fields each time.
  const [isAdding, setAdding] = useState(false)
  // A single id, so unfolding one webhook folds the one before. Pressing the unfolded one again
  // clears it.
  const [expanded, setExpanded] = useState<string>()
  return (
    <SectionFrame
      title="Outgoing Webhooks"
      description="Send real-time HTTP notifications when deal events occur. Compatible with Zapier, Make, and custom integrations."
      actions={
        <Button size="sm" onClick={() => setAdding(true)}>
          <Plus aria-hidden />
          Add Webhook
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="The webhooks could not be loaded."
        empty={
          <Card>
            <EmptyState
              icon={Webhook}
              title="No webhooks configured yet"
              description="Create one to start receiving real-time deal notifications"
            />
          </Card>
        }
      >
        {(list) => (
          <ul className="flex flex-col gap-2">
            {list.map((webhook) => (
              <WebhookItem
                key={webhook.id}
                webhook={webhook}
                isExpanded={expanded === webhook.id}
                onToggle={() => setExpanded(expanded === webhook.id ? undefined : webhook.id)}
              />
            ))}
          </ul>
        )}
      </QueryView>
      <WebhookGuide />
      {isAdding && <NewWebhookDialog onClose={() => setAdding(false)} />}
    </SectionFrame>
  )
}

interface WebhookItemProps {
  webhook: Listed
  /**
   * Decided by the panel, which is how at most one item is unfolded at a time.
   */
  isExpanded: boolean
  onToggle: () => void
}

/**
 * The button that unfolds the item sits beside the switch and the other buttons, not around them.
 * Controls may not be nested in a button, and a press on the switch would unfold the item as well.
 */
function WebhookItem({ webhook, isExpanded, onToggle }: WebhookItemProps) {
  // The switch shows is_active as the list has it and keeps no copy, so it follows the stored
  // webhook. An event that dealwrightWebhookEvents doesn't know is shown by its raw name.
  const { id, name, url, events, is_active } = webhook
  const Chevron = isExpanded ? ChevronUp : ChevronDown
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete the webhook “${name}”?`,
      description: 'Its address hears nothing more.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Runs after a yes alone. Nothing is removed from the screen by hand: the item goes when the
    // list no longer has it.
    if (isSure) void deleteWebhook(id)
  }
  return (
    <li>
      <Card className="p-0">
        <div className="flex items-center gap-2 pr-3">
          <button
            type="button"
            aria-expanded={isExpanded}
            onClick={onToggle}
            className="flex min-w-0 flex-1 items-center gap-3 rounded-lg p-3 text-left"
          >
            <Chevron aria-hidden className="size-4 text-muted-foreground" />
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{name}</span>
              <span className="block truncate font-mono text-muted-foreground text-xs">{url}</span>
            </span>
          </button>
          <Switch
            aria-label={`${name} is on`}
            checked={is_active}
            onCheckedChange={(on) => void updateWebhook(id, { is_active: on })}
          />
          <IconButton
            icon={Send}
            size="icon-sm"
            label={`Send ${name} a test`}
            onClick={() => testWebhook('dealwright', webhook)}
          />
          <IconButton icon={Trash2} size="icon-sm" label={`Delete ${name}`} onClick={remove} />
        </div>
        {isExpanded && (
          <div className="flex flex-col gap-3 border-t p-3">
            <div className="flex flex-wrap gap-1.5">
              {events.map((event) => (
                <Badge key={event}>
                  {dealwrightWebhookEvents.find(({ value }) => value === event)?.label ?? event}
                </Badge>
              ))}
            </div>
            <WebhookDeliveryList webhookId={id} />
          </div>
        )}
      </Card>
    </li>
  )
}

/**
 * Takes the id alone and runs its own query, so folding the item unmounts it and a webhook that
 * was never unfolded costs no request.
 */
function WebhookDeliveryList({ webhookId }: { webhookId: string }) {
  const query = useDeliveries(webhookId)
  // Shared by all rows, so their ages are measured from the same moment.
  const now = new Date()
  return (
    <QueryView
      query={query}
      failure="The deliveries could not be loaded."
      loading={<p className="text-muted-foreground">Loading deliveries...</p>}
      empty={<p className="text-muted-foreground">No deliveries yet</p>}
    >
      {(list) => (
        <div>
          <h3 className="mb-1 font-medium">Recent Deliveries</h3>
          <ul className="max-h-50 overflow-y-auto">
            {list.map(({ id, event, status, status_code, error, attempts, created_at }) => {
              // Three looks follow from this. A delivered message gets the green check, one with
              // an error text the red mark, and one with neither, such as a message still pending,
              // the warning triangle. An error text on a delivered message doesn't change its
              // look, though it still shows as the tooltip.
              const isFine = status === 'delivered'
              const Icon = isFine ? CircleCheck : error ? CircleAlert : TriangleAlert
              // Tests the same cases in the same order as the icon above; the two must change
              // together.
              const ink = isFine ? 'text-success' : error ? 'text-destructive' : 'text-warning'
              // A status code is shown whenever there is one, so an answer of 500 reads 500.
              // Without a code, a pending message with no error is on its way, and anything else
              // reads err. The number of attempts appears from the second on.
              return (
                <li key={id} className="flex items-center gap-2 py-1" title={error ?? undefined}>
                  <Icon aria-hidden className={`size-4 ${ink}`} />
                  <Badge tone="outline">{event}</Badge>
                  <span className="tabular-nums">
                    {status_code || (status === 'pending' && !error ? 'on its way' : 'err')}
                  </span>
                  {attempts > 1 && (
                    <span className="text-muted-foreground text-xs">{attempts} attempts</span>
                  )}
                  <span className="ml-auto text-muted-foreground text-xs">
                    {timeAgo(created_at, now)}
                  </span>
                </li>
              )
            })}
          </ul>
        </div>
      )}
    </QueryView>
  )
}

/**
 * Ticked at the start. Each must also be among dealwrightWebhookEvents: one that isn't would be
 * stored with the webhook without having a box to clear it.
 */
const usualEvents = ['deal.created', 'deal.won', 'deal.lost']

/** Closes once the webhook is stored: a refused one needn't be typed again. */
function NewWebhookDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId = '' } = useCrm()
  const [name, setName] = useState('')
  const [url, setUrl] = useState('')
  const [secret, setSecret] = useState('')
  // Starts as the shared array itself, so a change has to set a new array. Altering this one in
  // place would alter the start of later dialogs too.
  const [events, setEvents] = useState(usualEvents)
  // Keeps the button off until there is a name, an address and at least one event; spaces alone
  // don't count. The form of the address is checked on submitting, so nobody is corrected halfway
  // through typing.
  const isReady = name.trim() !== '' && url.trim() !== '' && events.length > 0
  return (
    <FormDialog
      title="New Webhook"
      submitLabel="Create Webhook"
      canSubmit={isReady}
      onClose={onClose}
      onSubmit={async () => {
        // Wants http or https in capitals or small letters, then at least one character and no
        // spaces. Spaces around the address are cut off first, so a pasted one with a trailing
        // space passes.
        if (!/^https?:\/\/\S+$/i.test(url.trim())) {
          // Returned under the name of the URL field, to which the message belongs, and before
          // anything is stored.
          return { url: 'An address begins with https://.' }
        }
        // Awaited, so the submission isn't over before the webhook is stored. The address is
        // trimmed just as it was for the check, and a secret that is blank or all spaces becomes
        // undefined instead of an empty text.
        await createWebhook(workspaceId, {
          name: name.trim(),
          url: url.trim(),
          secret: secret.trim() || undefined,
          events,
        })
      }}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} placeholder="e.g., Zapier Integration" />
      </Field>
      <Field label="Endpoint URL" name="url" className="col-span-2">
        <Input
          className="font-mono"
          value={url}
          onValueChange={setUrl}
          placeholder="https://hooks.example.com/catch/123"
        />
      </Field>
      <Field
        label="Signing Secret"
        optional
        className="col-span-2"
        help="Used to verify webhook authenticity via HMAC-SHA256 signature"
      >
        <Input
          className="font-mono"
          value={secret}
          onValueChange={setSecret}
          placeholder="whsec_..."
          autoComplete="off"
        />
      </Field>
      <fieldset className="col-span-2">
        <legend className="mb-2">Events</legend>
        <div className="grid grid-cols-2 gap-2">
          <CheckboxList
            options={dealwrightWebhookEvents}
            value={events}
            onValueChange={setEvents}
          />
        </div>
      </fieldset>
    </FormDialog>
  )
}
