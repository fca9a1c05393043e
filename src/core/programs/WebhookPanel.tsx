import { ScrollText, Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { CopyField } from './CopyField.tsx'

export interface ListedWebhook {
  id: string
  name: string
  url: string
  events: readonly string[]
  isOn: boolean
}

interface WebhookPanelProps {
  webhooks: QueryState<readonly ListedWebhook[]>
  /** What an address can hear of. */
  events: readonly { value: string; label: string }[]
  /** What is ticked at first. */
  usual: readonly string[]
  /** Above the list: "Webhooks of this tab". */
  title: string
  /** What a webhook is good for, while there is none. */
  hint: string
  /** Makes a webhook and gives the secret that its messages are signed with, this once. */
  onMake: (asked: { name: string; url: string; events: string[] }) => Promise<string>
  onSwitch: (id: string, isOn: boolean) => unknown
  onTest: (webhook: ListedWebhook) => Promise<unknown>
  onRemove: (id: string) => unknown
  /** For apps that keep a log for each. */
  onLog?: (id: string) => void
}

/** Addresses of other systems that hear of what happens in an app. */
export function WebhookPanel(props: WebhookPanelProps) {
  const { webhooks, events, usual, title, hint, onMake, onSwitch, onTest, onRemove, onLog } = props
  const [name, setName] = useState('')
  const [url, setUrl] = useState('')
  const [chosen, setChosen] = useState<readonly string[]>(usual)
  const [secret, setSecret] = useState<string>()

  const make = async () => {
    const address = url.trim()
    const mistakes = {
      name: name.trim() ? undefined : 'Give it a name.',
      url: /^https?:\/\/\S+$/i.test(address) ? undefined : 'An address begins with https://.',
    }
    if (mistakes.name || mistakes.url) return mistakes
    if (chosen.length === 0) throw new Error('Choose at least one event.')
    setSecret(await onMake({ name: name.trim(), url: address, events: [...chosen] }))
    setName('')
    setUrl('')
  }
  const remove = async ({ id, name: label }: ListedWebhook) => {
    const isSure = await confirm({
      title: `Delete the webhook “${label}”?`,
      description: 'Its address hears nothing more.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) void onRemove(id)
  }
  const labelOf = (event: string) => events.find(({ value }) => value === event)?.label ?? event

  return (
    <div className="flex flex-col gap-5">
      {secret && (
        <Notice tone="success" title="Copy the secret now, it won't be shown again.">
          <CopyField label="the secret" value={secret} />
        </Notice>
      )}
      <Form onSubmit={make} className="gap-3">
        <div className="grid grid-cols-[1fr_2fr] gap-3">
          <Field label="New webhook" name="name">
            <Input placeholder="Who is told" value={name} onValueChange={setName} />
          </Field>
          <Field label="Address" name="url">
            <Input placeholder="https://example.com/hook" value={url} onValueChange={setUrl} />
          </Field>
        </div>
        <div className="flex items-end gap-4">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend. */}
          <div
            role="group"
            aria-label="Tell it of"
            className="flex flex-1 flex-wrap gap-x-4 gap-y-2"
          >
            <CheckboxList options={events} value={chosen} onValueChange={setChosen} />
          </div>
          <Button type="submit" variant="outline">
            Create webhook
          </Button>
        </div>
      </Form>
      <QueryView
        query={webhooks}
        failure="The webhooks could not be loaded."
        empty={<p className="text-muted-foreground">No webhooks yet. {hint}</p>}
      >
        {(rows) => (
          <SettingList title={title}>
            {rows.map((webhook) => (
              <div key={webhook.id} className="flex items-center gap-2">
                <Switch
                  aria-label={`${webhook.name} is on`}
                  checked={webhook.isOn}
                  onCheckedChange={(isOn) => void onSwitch(webhook.id, isOn)}
                />
                <div className="min-w-0 flex-1 pl-1">
                  <p className="truncate font-medium">{webhook.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {webhook.url} · {webhook.events.map(labelOf).join(', ')}
                  </p>
                </div>
                {onLog && (
                  <IconButton
                    icon={ScrollText}
                    label={`What ${webhook.name} was told`}
                    onClick={() => onLog(webhook.id)}
                  />
                )}
                <IconButton
                  icon={Send}
                  label={`Send ${webhook.name} a test`}
                  onClick={() => onTest(webhook).catch(() => {})}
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
    </div>
  )
}
