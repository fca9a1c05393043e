import { useState } from 'react'
import { SecretField } from '#core/programs/SecretField.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import {
  generateWebhookSecret,
  type InksealWebhook,
  webhookEvents,
  webhookRecords,
} from './webhooks.ts'

interface WebhookDialogProps {
  workspaceId: string
  webhook?: InksealWebhook
  onClose: () => void
}

/** Where a webhook leads, and what it is told. Its secret shows only while it is made. */
export function WebhookDialog({ workspaceId, webhook, onClose }: WebhookDialogProps) {
  const [name, setName] = useState(webhook?.name ?? '')
  const [url, setUrl] = useState(webhook?.url ?? '')
  const [events, setEvents] = useState<string[]>(webhook?.events ?? ['agreement.completed'])
  const [secret, setSecret] = useState(() => (webhook ? '' : generateWebhookSecret()))

  const save = async () => {
    if (events.length === 0) return { events: 'Choose at least one event.' }
    const values = { name: name.trim(), url: url.trim(), events, ...(secret && { secret }) }
    if (webhook) await webhookRecords.update({ id: webhook.id, ...values })
    else await webhookRecords.add({ workspace_id: workspaceId, ...values })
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
        <Input
          type="url"
          required
          placeholder="https://example.com/agreements"
          value={url}
          onValueChange={setUrl}
        />
      </Field>
      <Field label="Tell it when" name="events" className="col-span-2">
        <div className="grid grid-cols-2 gap-2">
          <CheckboxList options={webhookEvents} value={events} onValueChange={setEvents} />
        </div>
      </Field>
      <SecretField value={secret} onRenew={() => setSecret(generateWebhookSecret())} />
    </FormDialog>
  )
}
