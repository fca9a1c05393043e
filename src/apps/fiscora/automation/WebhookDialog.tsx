import { Copy, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { eventPatterns, eventsLike, isTold, webhookEvents } from '#lib/ledger/financeEvents.ts'
import { financeToast } from '../kit/financeToast.ts'
import { GroupRow } from '../settings/rows.tsx'
import { type FinanceWebhook, newWebhookSecret, webhooks } from './webhooks.ts'

interface WebhookDialogProps {
  companyId: string
  webhook?: FinanceWebhook
  onClose: () => void
}

/** Where a webhook leads and what it is told. Its secret shows only while it is made. */
export function WebhookDialog({ companyId, webhook, onClose }: WebhookDialogProps) {
  const [name, setName] = useState(webhook?.name ?? '')
  const [url, setUrl] = useState(webhook?.url ?? '')
  const [events, setEvents] = useState<string[]>(webhook?.events ?? ['journal.posted'])
  const [secret, setSecret] = useState(() => (webhook ? '' : newWebhookSecret()))

  const save = async () => {
    const address = url.trim()
    if ((webhook?.is_active ?? true) && !/^https?:\/\/\S+$/i.test(address)) {
      return { url: 'Webhook URLs must start with http(s)://' }
    }
    if (events.length === 0) throw new Error('Choose at least one event.')
    const values = { name: name.trim(), url: address, events, ...(secret && { secret }) }
    if (webhook) await webhooks.update({ id: webhook.id, ...values })
    else await webhooks.add({ company_id: companyId, ...values })
  }
  const toggle = (pattern: string) => {
    const family = eventsLike(pattern)
    const others = events.filter((event) => !family.includes(event))
    setEvents(family.every((event) => events.includes(event)) ? others : [...others, ...family])
  }
  const copy = async () => {
    await navigator.clipboard.writeText(secret)
    financeToast.success('Secret copied')
  }

  return (
    <FormDialog
      title={webhook ? 'Edit webhook' : 'Add webhook'}
      submitLabel={webhook ? 'Save' : 'Add webhook'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input required value={name} onValueChange={setName} />
      </Field>
      <Field label="Address" name="url" className="col-span-2">
        <Input placeholder="https://example.com/books" value={url} onValueChange={setUrl} />
      </Field>
      <GroupRow label="Tell it when" className="col-span-2">
        <div className="flex flex-wrap gap-1.5">
          {eventPatterns.map((pattern) => (
            <Button key={pattern} variant="outline" size="sm" onClick={() => toggle(pattern)}>
              {pattern}
            </Button>
          ))}
        </div>
        <div className="mt-1 grid grid-cols-2 gap-2">
          {Object.entries(webhookEvents).map(([event, label]) => (
            <Checkbox
              key={event}
              label={label}
              description={isTold(event) ? undefined : 'Not reported yet'}
              checked={events.includes(event)}
              onCheckedChange={(on) =>
                setEvents(on ? [...events, event] : events.filter((each) => each !== event))
              }
            />
          ))}
        </div>
      </GroupRow>
      <Field
        label="Secret"
        className="col-span-2"
        help={
          secret
            ? 'Copy it now: it won’t be shown again. Every message is signed with it in the header X-Webhook-Signature.'
            : 'It was shown when it was made. A new one takes its place at once.'
        }
      >
        {secret ? (
          <div className="flex items-center gap-2">
            <Input readOnly value={secret} className="font-mono text-xs" />
            <IconButton type="button" icon={Copy} label="Copy secret" onClick={copy} />
          </div>
        ) : (
          <Button
            variant="outline"
            size="sm"
            className="self-start"
            onClick={() => setSecret(newWebhookSecret())}
          >
            <RefreshCw aria-hidden /> Make a new secret
          </Button>
        )}
      </Field>
    </FormDialog>
  )
}
