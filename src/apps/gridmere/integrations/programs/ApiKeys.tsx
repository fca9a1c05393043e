import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type SheetPermission, sheetPermissions } from '#lib/databases/sheetPermissions.ts'
import { readList } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { useGridmereApiKeys } from './apiKeys.ts'

const lives = [
  { value: '0', label: 'Never expires' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]

/** Keys with which programs reach the workspace's tables. Each is shown in full once, when it is made. */
export function ApiKeys() {
  const { workspaceId, sheet } = useSheet()
  const { query, createKey, deleteKey, isCreating } = useGridmereApiKeys(workspaceId)
  const [made, setMade] = useState<string>()
  const [name, setName] = useState('')
  const [permissions, setPermissions] = useState<SheetPermission[]>(['read'])
  const [isForAll, setForAll] = useState('one')
  const [days, setDays] = useState('0')

  const create = async () => {
    if (!name.trim()) return { name: 'Say what the key is for.' }
    if (permissions.length === 0) throw new Error('Choose what the key may do.')
    const { rawKey } = await createKey({
      name: name.trim(),
      permissions,
      scopes: isForAll === 'one' ? [sheet.id] : [],
      expiresInDays: Number(days),
    })
    setMade(rawKey)
    setName('')
  }
  const remove = async (id: string, label: string) => {
    const isSure = await confirm({
      title: `Delete the key “${label}”?`,
      description: 'Programs that use it are refused from then on.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) void deleteKey(id)
  }

  return (
    <div className="flex flex-col gap-5">
      {made && (
        <Notice tone="success" title="Copy the key now, it won't be shown again.">
          <CopyField label="the key" value={made} />
        </Notice>
      )}
      <Form onSubmit={create} className="gap-3">
        <div className="grid grid-cols-[1fr_11rem_9rem] gap-3">
          <Field label="New key" name="name">
            <Input placeholder="What it is for" value={name} onValueChange={setName} />
          </Field>
          <Field label="Opens">
            <Select
              value={isForAll}
              onValueChange={setForAll}
              options={[
                { value: 'one', label: 'This workbook' },
                { value: 'all', label: 'All workbooks' },
              ]}
            />
          </Field>
          <Field label="Expires">
            <Select value={days} onValueChange={setDays} options={lives} />
          </Field>
        </div>
        <div className="flex items-center gap-4">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend. */}
          <div role="group" aria-label="What it may do with rows" className="flex flex-1 gap-4">
            {sheetPermissions.map((permission) => (
              <Checkbox
                key={permission}
                label={capitalize(permission)}
                checked={permissions.includes(permission)}
                onCheckedChange={(on) =>
                  setPermissions(
                    on
                      ? [...permissions, permission]
                      : permissions.filter((each) => each !== permission),
                  )
                }
              />
            ))}
          </div>
          <Button type="submit" variant="outline" disabled={isCreating}>
            Create key
          </Button>
        </div>
      </Form>
      <QueryView
        query={query}
        failure="The keys could not be loaded."
        empty={
          <p className="text-muted-foreground">
            No keys yet. A key lets another program read and write rows.
          </p>
        }
      >
        {(rows) => (
          <SettingList title="Keys">
            {rows.map((key) => (
              <div key={key.id} className="flex items-center gap-3">
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{key.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    <code className="font-mono">{key.key_prefix}</code> ·{' '}
                    {[
                      readList(key.permissions).join(', '),
                      key.scopes.length ? 'some workbooks' : 'all workbooks',
                      `${key.calls_per_minute} calls a minute`,
                      key.expires_at &&
                        (new Date(key.expires_at) < new Date()
                          ? 'expired'
                          : `until ${writeDate(key.expires_at)}`),
                      key.last_used_at ? `used ${writeDate(key.last_used_at)}` : 'never used',
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  </p>
                </div>
                <IconButton
                  icon={Trash2}
                  label={`Delete ${key.name}`}
                  onClick={() => remove(key.id, key.name)}
                />
              </div>
            ))}
          </SettingList>
        )}
      </QueryView>
    </div>
  )
}
