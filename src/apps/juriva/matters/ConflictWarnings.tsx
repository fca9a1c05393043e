import { useQuery } from '@tanstack/react-query'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import type { PartyDraft } from '../records/matters.ts'

const opposed = ['client', 'opposing', 'witness', 'related']

/** Who of some parties had another part in the practice's matters. */
export const conflictsOf = (workspaceId: string | undefined, people: readonly PartyDraft[]) => {
  const parties = people
    // As they are stored: whoever has no name is their company. Some names have two letters, such as 李娜.
    .map((party) => ({ ...party, name: party.name.trim() || (party.company?.trim() ?? '') }))
    .filter(({ name, role }) => name.length > 1 && opposed.includes(role))
  return tableQuery({
    key: ['juriva-conflict-check', workspaceId ?? null, parties],
    tables: ['juriva_parties'],
    enabled: Boolean(workspaceId) && parties.length > 0,
    read: async (signal) => {
      const asked = { workspaceId: workspaceId ?? '', parties: parties as never }
      const { found } = await callFunction('juriva-check-conflicts', asked, signal)
      return found
    },
  })
}

interface ConflictWarningsProps {
  workspaceId: string | undefined
  people: readonly PartyDraft[]
  /** Stands where nothing was found. */
  children?: React.ReactNode
}

/** Says, while somebody still types the parties of a matter, who of them is known from another one. */
export function ConflictWarnings({ workspaceId, people, children }: ConflictWarningsProps) {
  const asked = useSettled(JSON.stringify(people))
  const { data, error } = useQuery(conflictsOf(workspaceId, JSON.parse(asked)))
  if (error) {
    return (
      <Notice tone="warning" title="Nobody could be looked for">
        The parties are looked for again once the matter is open.
      </Notice>
    )
  }
  if (!data?.length) return data ? children : null
  return (
    <ul aria-label="Possible conflicts" className="flex flex-col gap-2">
      {data.slice(0, 5).map(({ party, severity, reason, matter }) => (
        <li key={`${party} ${matter.id} ${reason}`}>
          <Notice
            tone={severity === 'conflict' ? 'destructive' : 'warning'}
            title={severity === 'conflict' ? 'Conflict' : 'Possible conflict'}
          >
            {reason} See {matter.matter_number}, {matter.title}.
          </Notice>
        </li>
      ))}
      {data.length > 5 && (
        <li className="text-muted-foreground text-xs">and {data.length - 5} more</li>
      )}
    </ul>
  )
}
