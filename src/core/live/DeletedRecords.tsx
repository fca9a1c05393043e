import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'

interface DeletedRecord {
  id: string
  name: string
  /** What it is: "Round". */
  kind: string
  restore: () => void
}

/** What somebody deleted by mistake, for as long as the database keeps it. */
export function DeletedRecords({ records }: { records: readonly DeletedRecord[] }) {
  if (records.length === 0) return null
  return (
    <SettingList title="Deleted in the last 30 days">
      {records.map(({ id, name, kind, restore }) => (
        <div key={id} className="flex items-center gap-3">
          <p className="min-w-0 flex-1 truncate">
            {name} <span className="text-muted-foreground text-xs">{kind}</span>
          </p>
          <Button size="sm" variant="outline" aria-label={`Bring back ${name}`} onClick={restore}>
            Bring back
          </Button>
        </div>
      ))}
    </SettingList>
  )
}
