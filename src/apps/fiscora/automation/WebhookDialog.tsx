import { useState } from 'react'
import { SecretField } from '#core/programs/SecretField.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { eventPatterns, eventsLike, isTold, webhookEvents } from '#lib/ledger/financeEvents.ts'
import { GroupRow } from '../settings/rows.tsx'
import { type FinanceWebhook, newWebhookSecret, webhooks } from './webhooks.ts'

const choices = Object.entries(webhookEvents).map(([value, label]) => ({
  value,
  label,
  description: isTold(value) ? undefined : 'Not reported yet',
}))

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
          <CheckboxList options={choices} value={events} onValueChange={setEvents} />
        </div>
      </GroupRow>
      <SecretField value={secret} onRenew={() => setSecret(newWebhookSecret())} />
    </FormDialog>
  )
}
