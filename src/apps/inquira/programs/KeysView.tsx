/*
 * Shows the API keys of the current workspace and lets somebody make, revoke or delete them. The
 * rows go through `keys` into the shape that the panel takes, where a key appears as its prefix
 * and 28 dots. Making one goes through a database function, while revoking and deleting work on
 * the records directly. Below the panel stand the addresses that programs call, built from the
 * page's settings.
 */
import { callDatabase } from '#core/data/functions.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { ApiKeyPanel } from '#core/programs/ApiKeyPanel.tsx'
import { CopyField } from '#core/programs/CopyField.tsx'
import { counted } from '#core/ui/notation.ts'
import { Page, PageHeader, Section } from '#core/ui/Page.tsx'
import { readList } from '#lib/read.ts'
import { useInquira } from '../parts/useInquira.ts'

/**
 * The columns are named one by one, so a new field in the panel needs its column here too. The
 * message for an update speaks of revoking because the one update made here sets `is_active` to
 * false; another kind of update would need other words.
 */
const keys = defineRecords({
  table: 'inquira_api_keys',
  key: 'inquira-keys',
  scope: 'workspace_id',
  columns: [
    'id',
    'workspace_id',
    'name',
    'prefix',
    'permissions',
    'is_active',
    'expires_at',
    'last_used_at',
    'request_count',
    'created_at',
  ],
  order: [['created_at', 'desc']],
  messages: { updated: 'The key opens nothing any more', removed: 'Key deleted' },
})

/**
 * The values go to the database as they stand when a key is made, so only the labels can be
 * reworded freely.
 */
const permissions = [
  { value: 'read', label: 'Read' },
  { value: 'write', label: 'Write' },
  { value: 'delete', label: 'Delete', tone: 'warning' as const },
]

/** Keys with which programs read the forms of whoever made them. */
export default function KeysView() {
  // Without a workspace the id is an empty string, which keeps the calls below typed as text.
  const { workspaceId = '' } = useInquira()
  const { query } = keys.useList(workspaceId)
  return (
    <Page className="[&>*]:w-full [&>*]:max-w-3xl">
      <PageHeader
        title="API keys"
        description="Programs read your forms and answers with them, and nobody else’s."
      />
      <ApiKeyPanel
        keys={{
          ...query,
          data: query.data?.map((key) => ({
            id: key.id,
            name: key.name,
            shown: key.prefix + '•'.repeat(28),
            permissions: readList(key.permissions).map(String),
            detail: counted(key.request_count, 'request'),
            isActive: key.is_active,
            createdAt: key.created_at,
            expiresAt: key.expires_at,
            lastUsedAt: key.last_used_at,
          })),
        }}
        permissions={permissions}
        usual={['read']}
        hint="With a key, another system reads your answers by itself."
        noName="Name is required"
        onMake={({ name, permissions: allowed, expiresAt }) =>
          write({
            // `expiresAt` is spread in only when it is set: without a date the argument is missing
            // from the call altogether, not sent as null or as empty text.
            run: () =>
              callDatabase('inquira_make_key', {
                p_workspace_id: workspaceId,
                p_name: name,
                p_permissions: allowed,
                ...(expiresAt && { p_expires_at: expiresAt }),
              }),
            changes: ['inquira_api_keys'],
          })
        }
        onRevoke={(id) => keys.update({ id, is_active: false })}
        onRemove={keys.remove}
      />
      <Section
        title="How programs ask"
        description="With the key as “Authorization: Bearer …”. Answers come 200 at a time, the latest first; “before” goes on from the last one."
      >
        <CopyField
          label="the address"
          value={`${pageSettings().url}/functions/v1/inquira-api/forms`}
        />
        <CopyField
          label="the address of answers"
          value={`${pageSettings().url}/functions/v1/inquira-api/forms/FORM-ID/responses?before=`}
        />
        <CopyField
          label="the address that opens a form, or closes it with “close” at its end"
          value={`${pageSettings().url}/functions/v1/inquira-api/forms/FORM-ID/publish`}
        />
      </Section>
    </Page>
  )
}
