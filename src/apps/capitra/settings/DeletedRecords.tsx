/*
 * Turns deleted rounds and deleted investors into lines of one shape and draws each with a button
 * that restores it by id. Because every line brings its own restore function, the markup never has
 * to ask which kind it has.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** What somebody deleted by mistake, for as long as the database keeps it. */
export function DeletedRecords() {
  const { deleted, canEdit, restoreInvestor, restoreRound } = useFundraiseState()
  const lines = [
    ...deleted.rounds.map((round) => ({ ...round, kind: 'Round', restore: restoreRound })),
    ...deleted.investors.map((one) => ({ ...one, kind: 'Investor', restore: restoreInvestor })),
  ]
  // Stands after the hook, which has to run on every render. An empty list returns nothing, so
  // that the heading does not stand there alone.
  if (!canEdit || lines.length === 0) return null
  return (
    <SettingList title="Deleted in the last 30 days">
      {lines.map(({ id, name, kind, restore }) => (
        <div key={id} className="flex items-center gap-3">
          <p className="min-w-0 flex-1 truncate">
            {name} <span className="text-muted-foreground text-xs">{kind}</span>
          </p>
          <Button
            size="sm"
            variant="outline"
            aria-label={`Bring back ${name}`}
            onClick={() => restore(id)}
          >
            Bring back
          </Button>
        </div>
      ))}
    </SettingList>
  )
}
