import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readList, readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useConfirm } from '../kit/useConfirm.ts'
import { type FinanceOwnRole, roles } from './members.ts'
import { RoleDialog } from './RoleDialog.tsx'

/** "Sales: view, edit · Reports: view" */
const describe = ({ permissions }: FinanceOwnRole) =>
  Object.entries(readObject(permissions))
    .filter(([, actions]) => readList(actions).length > 0)
    .map(([area, actions]) => `${capitalize(area)}: ${readList(actions).join(', ')}`)
    .join(' · ') || 'Nothing yet'

export function Roles() {
  const { companyId } = useCompanyContext()
  const confirm = useConfirm()
  const { query } = roles.useList(companyId)
  const [edited, setEdited] = useState<FinanceOwnRole | 'new'>()

  const remove = async ({ id, name }: FinanceOwnRole) => {
    const isSure = await confirm({
      title: `Delete the role “${name}”?`,
      description: 'Whoever still has it needs another one first.',
      confirmLabel: 'Delete',
    })
    if (isSure) void roles.remove(id)
  }

  return (
    <>
      <QueryView
        query={query}
        failure="The roles could not be loaded."
        empty={
          <p className="text-muted-foreground">
            Beside admins, bookkeepers and viewers, a company can have roles of its own, such as one
            for payables alone.
          </p>
        }
      >
        {(rows) => (
          <SettingList>
            {rows.map((role) => (
              <div key={role.id} className="flex items-center gap-2">
                <div className="min-w-0 flex-1">
                  <p className="font-medium">{role.name}</p>
                  <p className="text-muted-foreground text-xs">{describe(role)}</p>
                </div>
                <IconButton
                  icon={Pencil}
                  label={`Edit ${role.name}`}
                  onClick={() => setEdited(role)}
                />
                <IconButton
                  icon={Trash2}
                  label={`Delete ${role.name}`}
                  onClick={() => remove(role)}
                />
              </div>
            ))}
          </SettingList>
        )}
      </QueryView>
      <Button variant="outline" className="mt-4" onClick={() => setEdited('new')}>
        <Plus aria-hidden /> Add role
      </Button>
      {edited && companyId && (
        <RoleDialog
          companyId={companyId}
          role={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
