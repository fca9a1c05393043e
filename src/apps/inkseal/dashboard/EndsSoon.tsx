import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { dayOf, daysBetween, localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { useFirstAgreements } from '../records/agreements.ts'

const filter = { state: 'ending' } as const

/** Agreements whose time runs out within a week. Without any it takes no room. */
export function EndsSoon() {
  const { currentWorkspace } = useWorkspace()
  const { showAgreement } = useAgreementPlaces()
  const { data } = useFirstAgreements(currentWorkspace?.id, filter, 5)
  if (!data?.length) return null
  const today = localToday()
  const left = (expires: string | null) => {
    const days = expires ? daysBetween(today, dayOf(new Date(expires))) : 0
    return days === 0 ? 'today' : `in ${plural(days, 'day')}`
  }
  return (
    <Section title="Ends this week">
      <ul className="divide-y overflow-hidden rounded-lg border bg-card">
        {data.map(({ id, title, waits_for, expires_at }) => (
          <li key={id}>
            <button
              type="button"
              onClick={() => showAgreement(id)}
              className="flex min-h-12 w-full items-center gap-3 px-4 py-1.5 text-left hover:bg-muted focus-visible:-outline-offset-2"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{title}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {waits_for.join(', ')}
                </span>
              </span>
              <span className="shrink-0 text-warning text-xs">{left(expires_at)}</span>
            </button>
          </li>
        ))}
      </ul>
    </Section>
  )
}
