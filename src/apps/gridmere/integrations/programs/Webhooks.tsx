import { Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { CopyField } from '#core/programs/CopyField.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { sheetEvents } from '#lib/databases/sheetPermissions.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { type GridmereWebhook, newSecret, useGridmereWebhooks } from './webhooks.ts'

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
  const { webhooks, logs } = store
  const [name, setName] = useState('')
  const [url, setUrl] = useState('')
  const [events, setEvents] = useState<string[]>([...sheetEvents])
  const [secret, setSecret] = useState<string>()

  const create = async () => {
    const address = url.trim()
    const mistakes = {
      name: name.trim() ? undefined : 'Give it a name.',
      url: /^https?:\/\/\S+$/i.test(address) ? undefined : 'An address begins with https://.',
    }
    if (mistakes.name || mistakes.url) return mistakes
    if (events.length === 0) throw new Error('Choose at least one event.')
    const made = newSecret()
    await store.createWebhook({ name: name.trim(), url: address, events, secret: made })
    setSecret(made)
    setName('')
    setUrl('')
  }
  const remove = async ({ id, name: label }: GridmereWebhook) => {
    const isSure = await confirm({
      title: `Delete the webhook “${label}”?`,
      description: 'Its address hears nothing more.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) void store.deleteWebhook(id)
  }

  return (
    <div className="flex flex-col gap-5">
      {secret && (
        <Notice tone="success" title="Copy the secret now, it won't be shown again.">
          <CopyField label="the secret" value={secret} />
        </Notice>
      )}
      <Form onSubmit={create} className="gap-3">
        <div className="grid grid-cols-[1fr_2fr] gap-3">
          <Field label="New webhook" name="name">
            <Input placeholder="Who is told" value={name} onValueChange={setName} />
          </Field>
          <Field label="Address" name="url">
            <Input placeholder="https://example.com/rows" value={url} onValueChange={setUrl} />
          </Field>
        </div>
        <div className="flex items-center gap-4">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend. */}
          <div role="group" aria-label="Tell it of" className="flex flex-1 gap-4">
            {sheetEvents.map((event) => (
              <Checkbox
                key={event}
                label={eventLabels[event]}
                checked={events.includes(event)}
                onCheckedChange={(on) =>
                  setEvents(on ? [...events, event] : events.filter((each) => each !== event))
                }
              />
            ))}
          </div>
          <Button type="submit" variant="outline">
            Create webhook
          </Button>
        </div>
      </Form>
      <QueryView
        query={store.query}
        failure="The webhooks could not be loaded."
        empty={
          <p className="text-muted-foreground">
            No webhooks yet. One tells another system at once when rows of this tab change.
          </p>
        }
      >
        {(rows) => (
          <SettingList title="Webhooks of this tab">
            {rows.map((webhook) => (
              <div key={webhook.id} className="flex items-center gap-2">
                <Switch
                  aria-label={`${webhook.name} is on`}
                  checked={webhook.enabled}
                  onCheckedChange={(enabled) =>
                    void store.toggleWebhook({ webhookId: webhook.id, enabled })
                  }
                />
                <div className="min-w-0 flex-1 pl-1">
                  <p className="truncate font-medium">{webhook.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {webhook.url} · {webhook.events.map((event) => eventLabels[event]).join(', ')}
                  </p>
                </div>
                <IconButton
                  icon={Send}
                  label={`Send ${webhook.name} a test`}
                  onClick={() => store.testWebhook(webhook.id).catch(() => {})}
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
                    new Date(created_at ?? '').toLocaleString('en', {
                      dateStyle: 'medium',
                      timeStyle: 'short',
                    }),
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
