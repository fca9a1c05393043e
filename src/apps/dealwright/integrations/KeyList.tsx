/*
 * Lists the keys of one kind, those of forms or those of programs, and revokes them after a
 * question. Both kinds come from the same query and are told apart by the form permission. The
 * filtered rows replace the data of that query on the way to QueryView, which still gets its
 * loading and failure states.
 */
import { Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readList } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'
import { apiKeys, deleteKey } from './apiKeys.ts'

/**
 * The kind decides which keys are listed, how the warning is worded and whether the number of
 * actions is shown.
 */
interface KeyListProps {
  /** Those in the addresses of forms, or those of programs. */
  isForm: boolean
  /**
   * Shown when no key of this kind exists, even if there are some of the other.
   */
  empty: string
}

export function KeyList({ isForm, empty }: KeyListProps) {
  const { workspaceId, pipelines } = useCrm()
  const { query } = apiKeys.useList(workspaceId)
  // Stays undefined while there is no data, so a list that is still loading doesn't pass for an
  // empty one. A key with the permissions "form" and another would count as a form key.
  const shown = query.data?.filter(
    ({ permissions }) => readList(permissions).includes('form') === isForm,
  )
  const revoke = async (id: string, name: string) => {
    const isSure = await confirm({
      title: `Revoke the key “${name}”?`,
      description: isForm
        ? 'The forms that send with it are refused from then on.'
        : 'Programs that use it are refused from then on.',
      confirmLabel: 'Revoke',
      destructive: true,
    })
    // Cancelling leaves the key as it is. The deletion isn't awaited here.
    if (isSure) void deleteKey(id)
  }
  // Parts that don't apply come out as false or null and are filtered out before joining, so a key
  // without an end date says nothing of one. For a limited key, the first pipeline found among its
  // scopes is named.
  return (
    <QueryView
      query={{ ...query, data: shown }}
      failure="The keys could not be loaded."
      empty={<p className="text-muted-foreground">{empty}</p>}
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
                    !isForm && `${readList(key.permissions).length} actions`,
                    key.scopes.length
                      ? pipelines.find(({ id }) => key.scopes.includes(id))?.name
                      : 'all pipelines',
                    `${key.rate_limit_per_min} a minute`,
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
                label={`Revoke ${key.name}`}
                onClick={() => revoke(key.id, key.name)}
              />
            </div>
          ))}
        </SettingList>
      )}
    </QueryView>
  )
}
