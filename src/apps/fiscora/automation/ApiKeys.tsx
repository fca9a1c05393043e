import { Copy, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { capitalize } from '#lib/text.ts'
import { useFinanceRole } from '../access/financeRole.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { useConfirm } from '../kit/useConfirm.ts'

const keys = defineRecords({
  table: 'api_keys',
  key: 'fiscora-api-keys',
  scope: 'workspace_id',
  where: { app: 'fiscora' },
  order: [['created_at', 'desc']],
  columns: ['id', 'workspace_id', 'name', 'masked', 'scopes', 'last_used_at', 'created_at'],
  messages: { removed: 'API key deleted' },
})
const scopes = ['read', 'write', 'admin'] as const

/** Keys with which programs reach the books. Each is shown in full once, when it is made. */
export function ApiKeys() {
  const company = useActiveCompany()
  const { canAdmin } = useFinanceRole()
  const confirm = useConfirm()
  const { moment } = useFinanceFormats()
  const { query } = keys.useList(canAdmin ? company?.workspace_id : undefined)
  const [made, setMade] = useState<string>()
  if (!company) return null
  if (!canAdmin) return <Notice>Only admins of the workspace see and make its keys.</Notice>

  const remove = async (id: string, name: string) => {
    const isSure = await confirm({
      title: `Delete the key “${name}”?`,
      description: 'Programs that use it are refused from then on.',
      confirmLabel: 'Delete',
    })
    if (isSure) void keys.remove(id)
  }
  const copy = async () => {
    await navigator.clipboard.writeText(made ?? '')
    financeToast.success('API key copied')
  }

  return (
    <div className="flex flex-col gap-4">
      <Notice>
        Keys hold for every company of the workspace. Fiscora has no interface for programs yet that
        takes them.
      </Notice>
      {made && (
        <Notice tone="success" title="Copy the key now, it won't be shown again.">
          <span className="mt-1 flex items-center gap-2">
            <code className="min-w-0 flex-1 break-all font-mono text-foreground text-xs">
              {made}
            </code>
            <IconButton icon={Copy} label="Copy the key" onClick={copy} />
          </span>
        </Notice>
      )}
      <NewKey workspaceId={company.workspace_id} onMade={setMade} />
      <QueryView
        query={query}
        failure="The keys could not be loaded."
        empty={<p className="text-muted-foreground">No keys yet.</p>}
      >
        {(rows) => (
          <SettingList title="Keys">
            {rows.map(({ id, name, masked, scopes: allowed, last_used_at }) => (
              <div key={id} className="flex items-center gap-3">
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{name}</p>
                  <p className="text-muted-foreground text-xs">
                    <code className="font-mono">{masked}</code> · {allowed.join(', ')} ·{' '}
                    {last_used_at ? `used ${moment(last_used_at)}` : 'never used'}
                  </p>
                </div>
                <IconButton
                  icon={Trash2}
                  label={`Delete ${name}`}
                  onClick={() => remove(id, name)}
                />
              </div>
            ))}
          </SettingList>
        )}
      </QueryView>
    </div>
  )
}

function NewKey({ workspaceId, onMade }: { workspaceId: string; onMade: (key: string) => void }) {
  const [name, setName] = useState('')
  const [allowed, setAllowed] = useState<string[]>(['read'])

  const make = async () => {
    if (!name.trim()) return financeToast.error('Give the API key a name')
    if (allowed.length === 0) return financeToast.error('Select at least one scope')
    const key = await write({
      run: () =>
        callDatabase('make_api_key', {
          p_app: 'fiscora',
          p_workspace_id: workspaceId,
          p_name: name.trim(),
          p_scopes: allowed,
        }),
      changes: ['api_keys'],
    })
    onMade(key)
    setName('')
    setAllowed(['read'])
    financeToast.success("API key created - copy it now, it won't be shown again")
  }

  return (
    <div className="flex items-end gap-4">
      <Field label="New key" className="flex-1">
        <Input placeholder="What it is for" value={name} onValueChange={setName} />
      </Field>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend. */}
      <div role="group" aria-label="Scopes" className="flex h-8 items-center gap-3">
        {scopes.map((scope) => (
          <Checkbox
            key={scope}
            label={capitalize(scope)}
            checked={allowed.includes(scope)}
            onCheckedChange={(on) =>
              setAllowed(on ? [...allowed, scope] : allowed.filter((each) => each !== scope))
            }
          />
        ))}
      </div>
      <Button variant="outline" onClick={() => make().catch(() => {})}>
        Create key
      </Button>
    </div>
  )
}
