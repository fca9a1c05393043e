import { Ban, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { CopyField } from './CopyField.tsx'

/** A key as its app lists it. The key itself is kept nowhere. */
export interface ListedKey {
  id: string
  name: string
  /** Enough of it to tell keys apart. */
  shown: string
  permissions: readonly string[]
  /** What else there is to say: which workbooks it opens. */
  detail?: string
  /** False for one that was revoked. */
  isActive?: boolean
  expiresAt: string | null
  lastUsedAt: string | null
}

export interface Permission {
  value: string
  label: string
  tone?: Tone
}

export interface AskedKey {
  name: string
  permissions: string[]
  expiresAt: string | null
}

interface ApiKeyPanelProps {
  keys: QueryState<readonly ListedKey[]>
  permissions: readonly Permission[]
  /** What is ticked at first. */
  usual: readonly string[]
  /** Further choices of the app's own, beside the name. */
  choices?: ReactNode
  /** What a key is good for, while there is none. */
  hint: string
  /** What is said where the name or every permission is missing. */
  noName?: string
  noPermission?: string
  /** Makes a key and gives it, this once. */
  onMake: (asked: AskedKey) => Promise<string>
  /** For apps that keep a key that no longer opens anything. */
  onRevoke?: (id: string) => unknown
  onRemove: (id: string) => unknown
}

const lives = [
  { value: '0', label: 'Never expires' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]

/** Keys with which programs reach an app. Each is shown in full once, when it is made. */
export function ApiKeyPanel(props: ApiKeyPanelProps) {
  const { keys, permissions, usual, choices, hint, onMake, onRevoke, onRemove } = props
  const [made, setMade] = useState<string>()
  const [name, setName] = useState('')
  const [allowed, setAllowed] = useState<readonly string[]>(usual)
  const [days, setDays] = useState('0')

  const make = async () => {
    if (!name.trim()) return { name: props.noName ?? 'Say what the key is for.' }
    if (allowed.length === 0) {
      throw new Error(props.noPermission ?? 'Choose what the key may do.')
    }
    const expiresAt =
      days === '0' ? null : new Date(Date.now() + Number(days) * 86_400_000).toISOString()
    setMade(await onMake({ name: name.trim(), permissions: [...allowed], expiresAt }))
    setName('')
  }
  const ask = async (verb: 'Delete' | 'Revoke', { id, name: label }: ListedKey) => {
    const isSure = await confirm({
      title: `${verb} the key “${label}”?`,
      description: 'Programs that use it are refused from then on.',
      confirmLabel: verb,
      destructive: true,
    })
    if (isSure) void (verb === 'Delete' ? onRemove(id) : onRevoke?.(id))
  }

  return (
    <div className="flex flex-col gap-5">
      {made && (
        <Notice tone="success" title="Copy the key now, it won't be shown again.">
          <CopyField label="the key" value={made} />
        </Notice>
      )}
      <Form onSubmit={make} className="gap-3">
        <div className="flex flex-wrap gap-3 *:min-w-36 *:flex-1 first:*:flex-[2]">
          <Field label="New key" name="name">
            <Input placeholder="What it is for" value={name} onValueChange={setName} />
          </Field>
          {choices}
          <Field label="Expires">
            <Select value={days} onValueChange={setDays} options={lives} />
          </Field>
        </div>
        <div className="flex items-end gap-4">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend. */}
          <div
            role="group"
            aria-label="What it may do"
            className="flex flex-1 flex-wrap gap-x-4 gap-y-2"
          >
            {permissions.map(({ value, label }) => (
              <Checkbox
                key={value}
                label={label}
                checked={allowed.includes(value)}
                onCheckedChange={(on) =>
                  setAllowed(on ? [...allowed, value] : allowed.filter((each) => each !== value))
                }
              />
            ))}
          </div>
          <Button type="submit" variant="outline">
            Create key
          </Button>
        </div>
      </Form>
      <QueryView
        query={keys}
        failure="The keys could not be loaded."
        empty={<p className="text-muted-foreground">No keys yet. {hint}</p>}
      >
        {(rows) => (
          <SettingList title="Keys">
            {rows.map((key) => (
              <div key={key.id} className="flex items-center gap-3">
                <div className="min-w-0 flex-1">
                  <p className="flex flex-wrap items-center gap-1.5">
                    <span className="truncate font-medium">{key.name}</span>
                    {key.isActive === false && <Badge tone="destructive">Revoked</Badge>}
                    {key.permissions.map((value) => {
                      const known = permissions.find((permission) => permission.value === value)
                      return (
                        <Badge key={value} tone={known?.tone}>
                          {known?.label ?? value}
                        </Badge>
                      )
                    })}
                  </p>
                  <p className="truncate text-muted-foreground text-xs">
                    <code className="font-mono">{key.shown}</code> ·{' '}
                    {[
                      key.detail,
                      key.expiresAt &&
                        (new Date(key.expiresAt) < new Date()
                          ? 'expired'
                          : `until ${writeDate(key.expiresAt)}`),
                      key.lastUsedAt ? `used ${writeDate(key.lastUsedAt)}` : 'never used',
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  </p>
                </div>
                {onRevoke && key.isActive !== false && (
                  <IconButton
                    icon={Ban}
                    label={`Revoke ${key.name}`}
                    onClick={() => ask('Revoke', key)}
                  />
                )}
                <IconButton
                  icon={Trash2}
                  label={`Delete ${key.name}`}
                  onClick={() => ask('Delete', key)}
                />
              </div>
            ))}
          </SettingList>
        )}
      </QueryView>
    </div>
  )
}
