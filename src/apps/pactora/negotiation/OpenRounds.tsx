/*
 * Lists the open negotiation rounds of a workspace across its contracts, newest first, with how
 * many redlines are still pending. A single query brings each round together with its contract and
 * the states of its redlines, so the columns count in memory without further requests. Opening a
 * row leads to the negotiation page of that contract.
 */
import { useQuery } from '@tanstack/react-query'
import { MessagesSquare } from 'lucide-react'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { ContractStatusBadge } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import type { NegotiationRound, Redline } from './negotiation.ts'

/**
 * A round with the rows joined to it. The contract can be null, so the columns read it with `?.`.
 */
interface ListedRound extends NegotiationRound {
  contract: { title: string; status: string } | null
  redlines: Pick<Redline, 'status' | 'party_side'>[]
}

/**
 * The workspace is part of the key, so each has its own cached list. Nothing is read until its id
 * is known.
 */
const openRounds = (workspaceId: string | undefined) =>
  tableQuery<ListedRound[]>({
    key: ['pactora-open-rounds', workspaceId ?? null],
    tables: ['pactora_negotiation_rounds', 'pactora_redlines', 'pactora_contracts'],
    enabled: Boolean(workspaceId),
    // Reads page by page. Rounds with the same `created_at` are ordered by id, because without a
    // fixed order a row could turn up on two pages or on none. The signal cancels requests that
    // are no longer wanted.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('pactora_negotiation_rounds')
          .select(
            '*, contract:pactora_contracts(title, status), redlines:pactora_redlines(status, party_side)',
          )
          .match({ workspace_id: workspaceId, status: 'open' })
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** Every contract that is being negotiated. */
export default function OpenRounds() {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const { date, figure } = useNotation()
  const query = useQuery(openRounds(workspaceId))
  useLiveRows(['pactora_negotiation_rounds'], 'workspace_id', workspaceId)
  // Kept between renders and rebuilt when the notation changes, as the cells format dates and
  // figures with it.
  const columns = useMemo(
    (): Column<ListedRound>[] => [
      {
        id: 'contract',
        header: 'Contract',
        minWidth: 240,
        sort: ({ contract }) => contract?.title,
        cell: ({ contract }) => <span className="truncate font-medium">{contract?.title}</span>,
      },
      { id: 'round', header: 'Round', width: 160, cell: ({ title }) => title },
      {
        id: 'pending',
        header: 'To settle',
        width: 110,
        align: 'right',
        // Sorts by the same count that the cell shows, so order and figure can't disagree.
        sort: (row) => pendingIn(row),
        cell: (row) => figure(pendingIn(row)),
      },
      {
        id: 'all',
        header: 'Redlines',
        width: 110,
        align: 'right',
        sort: (row) => row.redlines.length,
        cell: (row) => figure(row.redlines.length),
      },
      {
        id: 'status',
        header: 'Status',
        width: 170,
        // The contract's status, not the round's, which is open in every row here.
        cell: ({ contract }) => <ContractStatusBadge status={contract?.status ?? ''} />,
      },
      {
        id: 'begun',
        header: 'Begun',
        width: 120,
        // Sorts by the stored timestamp, since the formatted date need not sort in order of time.
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => date(created_at),
      },
    ],
    [date, figure],
  )
  return (
    <DataTable
      label="Open rounds"
      columns={columns}
      rows={query.data}
      query={query}
      rowId={({ id }) => id}
      fill
      onOpen={({ contract_id }) => open(`contracts/${contract_id}/negotiation`)}
      empty={
        <EmptyState
          icon={MessagesSquare}
          title="Nothing is being negotiated"
          description="A round begins on the contract’s own page, under Negotiation."
          actionLabel="Go to Contracts"
          onAction={() => open('contracts')}
        />
      }
    />
  )
}

/**
 * Redlines that are pending, accepted and pending give 2. Defined after its use above, which works
 * because the columns call it during rendering, when the module has long been evaluated.
 */
const pendingIn = ({ redlines }: ListedRound) =>
  redlines.filter(({ status }) => status === 'pending').length
