import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { describeModuleAudit, useModuleAudit } from './moduleAudit.ts'

export function ModuleHistory() {
  const { entries, error, refetch } = useModuleAudit()
  const { moment: writeMoment } = useNotation()
  if (error) {
    return (
      <LoadFailure
        title="The history could not be loaded."
        error={new Error(error)}
        onRetry={refetch}
      />
    )
  }
  if (entries.length === 0) return null
  return (
    <section className="mt-6">
      <h3 className="mb-2 font-medium">Changes</h3>
      <ul className="flex flex-col gap-1.5">
        {entries.map(({ id, action, changes, created_at }) => (
          <li key={id} className="flex justify-between gap-4">
            <span className="min-w-0">{describeModuleAudit(action, changes)}</span>
            <time dateTime={created_at} className="shrink-0 text-muted-foreground text-xs">
              {writeMoment(created_at)}
            </time>
          </li>
        ))}
      </ul>
    </section>
  )
}
