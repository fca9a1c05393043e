import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { ApiKeyPanel } from '#core/programs/ApiKeyPanel.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useFinanceRole } from '../access/financeRole.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'

const keys = defineRecords({
  table: 'api_keys',
  key: 'fiscora-api-keys',
  scope: 'workspace_id',
  where: { app: 'fiscora' },
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'workspace_id',
    'name',
    'masked',
    'scopes',
    'expires_at',
    'last_used_at',
    'created_at',
  ],
  messages: { removed: 'API key deleted' },
})

/** Keys with which programs reach the books. */
export function ApiKeys() {
  const company = useActiveCompany()
  const { canAdmin } = useFinanceRole()
  const { query } = keys.useList(canAdmin ? company?.workspace_id : undefined)
  if (!company) return null
  if (!canAdmin) return <Notice>Only admins of the workspace see and make its keys.</Notice>
  return (
    <div className="flex flex-col gap-4">
      <Notice>
        Keys hold for every company of the workspace. Fiscora has no interface for programs yet that
        takes them.
      </Notice>
      <ApiKeyPanel
        keys={{
          ...query,
          data: query.data?.map((key) => ({
            id: key.id,
            name: key.name,
            shown: key.masked,
            permissions: key.scopes,
            expiresAt: key.expires_at,
            lastUsedAt: key.last_used_at,
          })),
        }}
        permissions={[
          { value: 'read', label: 'Read' },
          { value: 'write', label: 'Write' },
          { value: 'admin', label: 'Admin' },
        ]}
        usual={['read']}
        noName="Give the API key a name"
        noPermission="Select at least one scope"
        hint="A key will let another program read or write the books."
        onMake={({ name, permissions, expiresAt }) =>
          write({
            run: () =>
              callDatabase('make_api_key', {
                p_app: 'fiscora',
                p_workspace_id: company.workspace_id,
                p_name: name,
                p_scopes: permissions,
                p_expires_at: expiresAt ?? undefined,
              }),
            changes: ['api_keys'],
            success: "API key created - copy it now, it won't be shown again",
          })
        }
        onRemove={keys.remove}
      />
    </div>
  )
}
