import { Ban, Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'

/** A key as its app lists it. The key itself is kept nowhere. */
export interface ListedKey {
  id: string
  name: string
  /** Enough of it to tell keys apart. */
  shown: string
  permissions?: readonly string[]
  /** What else there is to say: which workbooks it opens. */
  detail?: string
  /** False for one that was revoked. */
  isActive?: boolean
  createdAt?: string
  expiresAt: string | null
  lastUsedAt: string | null
}

const week = 7 * 86_400_000

/** Amber from a week before it ends, so that nobody's program stops by surprise. */
function Expiry({ at }: { at: string }) {
  const left = Date.parse(at) - Date.now()
  return (
    <span className={left < week ? 'text-warning' : undefined}>
      {left < 0 ? `Expired: ${writeDate(at)}` : `Expires: ${writeDate(at)}`}
    </span>
  )
}

export interface Permission {
  value: string
  label: string
  tone?: Tone
}

interface ApiKeyListProps {
  keys: QueryState<readonly ListedKey[]>
  permissions?: readonly Permission[]
  /** Said while there is none. */
  empty: string
  /** Who is refused once a key is gone. */
  users?: string
  /** For apps that keep a key that no longer opens anything. */
  onRevoke?: (id: string) => unknown
  onRemove?: (id: string) => unknown
}

export function ApiKeyList(props: ApiKeyListProps) {
  const {
    keys,
    permissions = [],
    empty,
    users = 'Programs that use it',
    onRevoke,
    onRemove,
  } = props
  const ask = async (verb: 'Delete' | 'Revoke', { id, name }: ListedKey) => {
    const isSure = await confirm({
      title: `${verb} the key “${name}”?`,
      description: `${users} are refused from then on.`,
      confirmLabel: verb,
      destructive: true,
    })
    if (isSure) void (verb === 'Delete' ? onRemove?.(id) : onRevoke?.(id))
  }
  return (
    <QueryView
      query={keys}
      failure="The keys could not be loaded."
      empty={<p className="text-muted-foreground">{empty}</p>}
    >
      {(rows) => (
        <SettingList title="Keys">
          {rows.map((key) => (
            <div key={key.id} className="flex items-center gap-3">
              <div className="min-w-0 flex-1">
                <p className="flex flex-wrap items-center gap-1.5">
                  <span className="truncate font-medium">{key.name}</span>
                  {key.isActive === true && <Badge tone="success">Active</Badge>}
                  {key.isActive === false && <Badge tone="destructive">Revoked</Badge>}
                  {key.permissions?.map((value) => {
                    const known = permissions.find((permission) => permission.value === value)
                    return (
                      <Badge key={value} tone={known?.tone}>
                        {known?.label ?? value}
                      </Badge>
                    )
                  })}
                </p>
                <p className="truncate text-muted-foreground text-xs">
                  <code className="font-mono">{key.shown}</code>
                </p>
                <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
                  {key.detail && <span>{key.detail}</span>}
                  <span>
                    {key.lastUsedAt ? `Last used: ${writeDate(key.lastUsedAt)}` : 'Never used'}
                  </span>
                  {key.createdAt && <span>Created: {writeDate(key.createdAt)}</span>}
                  {key.expiresAt && <Expiry at={key.expiresAt} />}
                </p>
              </div>
              {onRevoke && key.isActive !== false && (
                <IconButton
                  icon={Ban}
                  label={`Revoke ${key.name}`}
                  onClick={() => ask('Revoke', key)}
                />
              )}
              {onRemove && (
                <IconButton
                  icon={Trash2}
                  label={`Delete ${key.name}`}
                  onClick={() => ask('Delete', key)}
                />
              )}
            </div>
          ))}
        </SettingList>
      )}
    </QueryView>
  )
}
