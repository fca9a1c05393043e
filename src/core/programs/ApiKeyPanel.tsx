import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ApiKeyList, type ListedKey, type Permission } from './ApiKeyList.tsx'
import { CopyField } from './CopyField.tsx'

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
  onRemove?: (id: string) => unknown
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
            <CheckboxList options={permissions} value={allowed} onValueChange={setAllowed} />
          </div>
          <Button type="submit" variant="outline">
            Create key
          </Button>
        </div>
      </Form>
      <ApiKeyList
        keys={keys}
        permissions={permissions}
        empty={`No keys yet. ${hint}`}
        onRevoke={onRevoke}
        onRemove={onRemove}
      />
    </div>
  )
}
