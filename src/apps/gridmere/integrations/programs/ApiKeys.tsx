import { useState } from 'react'
import { ApiKeyPanel } from '#core/programs/ApiKeyPanel.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type SheetPermission, sheetPermissions } from '#lib/databases/sheetPermissions.ts'
import { readList } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { useGridmereApiKeys } from './apiKeys.ts'

const day = 86_400_000

/** Keys with which programs reach the workspace's tables. */
export function ApiKeys() {
  const { workspaceId, sheet } = useSheet()
  const { query, createKey, deleteKey } = useGridmereApiKeys(workspaceId)
  const [isForAll, setForAll] = useState('one')
  return (
    <ApiKeyPanel
      keys={{
        ...query,
        data: query.data?.map((key) => ({
          id: key.id,
          name: key.name,
          shown: key.key_prefix,
          permissions: readList(key.permissions).map(String),
          detail: `${key.scopes.length ? 'some workbooks' : 'all workbooks'} · ${key.calls_per_minute} calls a minute`,
          expiresAt: key.expires_at,
          lastUsedAt: key.last_used_at,
        })),
      }}
      permissions={sheetPermissions.map((value) => ({ value, label: capitalize(value) }))}
      usual={['read']}
      choices={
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
      }
      hint="A key lets another program read and write rows."
      onMake={async ({ name, permissions, expiresAt }) => {
        const { rawKey } = await createKey({
          name,
          permissions: permissions as SheetPermission[],
          scopes: isForAll === 'one' ? [sheet.id] : [],
          expiresInDays: expiresAt ? Math.round((Date.parse(expiresAt) - Date.now()) / day) : 0,
        })
        return rawKey
      }}
      onRemove={deleteKey}
    />
  )
}
