/*
 * Draws one counterparty as a pressable row that unfolds into the contracts naming it. The row
 * itself needs nothing but the summary it is given. The list beneath is mounted while the card is
 * open, so its query waits for the first press. Name and company tie the two halves together: with
 * the workspace from usePactora they form both the cache key and the arguments of the database
 * call. Choosing a contract in the list hands its place to the frame.
 */
import { useQuery } from '@tanstack/react-query'
import { Building2, ChevronRight, FileText, Mail } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { kindOf, partyRoles } from '#lib/contracts/contracts.ts'
import type { Database } from '#lib/database.generated.ts'
import { SignerStatusBadge } from '../contract/signerLooks.tsx'
import { usePactora } from '../parts/usePactora.ts'

/**
 * One row as the database function returns it. The type comes from the generated schema, so a
 * change to the function reaches this card through the type checker once the types are generated
 * again.
 */
export type CounterpartySummary =
  Database['public']['Functions']['pactora_counterparties']['Returns'][number]

/**
 * Looks the role up among the known party roles. A role that is not found there still gets a
 * badge, with its raw text as the label and a muted dot, so that stored data with an unfamiliar
 * role does not break the row.
 */
export const RoleBadge = ({ role }: { role: string }) => {
  const look = kindOf(partyRoles, role)
  return (
    <Badge tone="outline">
      <span
        aria-hidden
        className="size-1.5 rounded-full"
        style={{ backgroundColor: look?.color ?? 'var(--muted-foreground)' }}
      />
      {look?.label ?? role}
    </Badge>
  )
}

/**
 * The key holds each value that the read depends on, so two people of one company, or one person
 * at two companies, keep separate results. A missing company stays null in the key but goes to the
 * database as an empty string. Until the workspace is known, `enabled` holds the query back, and
 * the empty workspace id merely satisfies the argument type.
 */
const entriesOf = (workspaceId: string | undefined, { name, company }: CounterpartySummary) =>
  tableQuery({
    key: ['pactora-party-entries', workspaceId ?? null, name, company],
    tables: ['pactora_parties', 'pactora_contracts'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('pactora_party_entries', {
        p_workspace_id: workspaceId ?? '',
        p_name: name,
        p_company: company ?? '',
      }),
  })

/** One person with one company; a press shows the contracts that name them. */
export function CounterpartySummaryCard({ summary }: { summary: CounterpartySummary }) {
  // Each card keeps its own state, so several can be open at once. Closing unmounts the list.
  const [isOpen, setOpen] = useState(false)
  // Here `entries` is a number of contracts; inside Entries the same word names the loaded rows.
  const { name, company, email, entries, roles } = summary
  // The company badge is left out when it equals the name exactly, since it would say the same
  // twice; a difference in case is enough to show both. One entry reads "1 contract", while 0 and
  // 2 take the plural. No more than three roles get a badge, and narrow screens hide them to leave
  // room for the name.
  return (
    <div className="rounded-lg border bg-card">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex w-full items-center gap-3 rounded-lg px-3 py-2.5 text-left hover:bg-accent"
      >
        <Avatar name={name} className="size-8" />
        <span className="min-w-0 flex-1">
          <span className="flex min-w-0 items-center gap-2">
            <span className="truncate font-semibold">{name}</span>
            {company && company !== name && (
              <Badge className="min-w-0 shrink">
                <Building2 aria-hidden className="size-3 shrink-0" />
                <span className="truncate">{company}</span>
              </Badge>
            )}
          </span>
          <span className="flex min-w-0 items-center gap-2 text-muted-foreground text-xs">
            {email && (
              <span className="flex min-w-0 items-center gap-1">
                <Mail aria-hidden className="size-3 shrink-0" />
                <span className="truncate">{email}</span>
              </span>
            )}
            <span className="shrink-0">
              {entries} contract{entries === 1 ? '' : 's'}
            </span>
          </span>
        </span>
        <span className="flex gap-1.5 max-md:hidden">
          {roles.slice(0, 3).map((role) => (
            <RoleBadge key={role} role={role} />
          ))}
        </span>
        <ChevronRight
          aria-hidden
          className={cn('size-4 shrink-0 text-muted-foreground', isOpen && 'rotate-90')}
        />
      </button>
      {isOpen && <Entries summary={summary} />}
    </div>
  )
}

/**
 * The summary is passed on whole because its name and company select the rows. The useQuery call
 * sits inside a prop but still runs on each render of this component, so the order of hooks stays
 * fixed.
 */
function Entries({ summary }: { summary: CounterpartySummary }) {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const { date } = useNotation()
  return (
    <div className="max-h-72 overflow-y-auto border-t p-1">
      <QueryView
        query={useQuery(entriesOf(workspaceId, summary))}
        failure="The contracts could not be loaded."
      >
        {(entries) => (
          <ul>
            {entries.map((entry) => (
              <li key={entry.id}>
                <button
                  type="button"
                  onClick={() => open(`contracts/${entry.contract_id}`)}
                  className="flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
                >
                  <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                  <span className="min-w-0 flex-1">
                    <span className="block truncate">{entry.contract_title}</span>
                    <span className="flex items-center gap-2 text-muted-foreground text-xs">
                      <RoleBadge role={entry.role} /> {date(entry.created_at)}
                    </span>
                  </span>
                  <SignerStatusBadge status={entry.signing_status} />
                </button>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </div>
  )
}
