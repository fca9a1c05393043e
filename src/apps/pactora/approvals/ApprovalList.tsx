/*
 * Lists approval requests from many contracts in one table, with five totals above it and a switch
 * between those for the reader, the open ones and the decided ones. The chosen filter goes into
 * useContractApprovals, which gives back the rows, the totals and, at times, a function that the
 * button below the table calls to show more. The approvers' ids are turned into names before the
 * columns are built from them. Opening a row leads to the approvals of its contract; nothing is
 * decided here.
 */
import { Stamp } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { localToday } from '#lib/day.ts'
import { formatContractValue, typeLabel } from '../parts/looks.tsx'
import { ApprovalStatus } from './ApprovalStatusIcon.tsx'
import { type ApprovalFilter, type ListedApproval, useContractApprovals } from './approvals.ts'

/**
 * Keyed by the filter, so a new kind of filter doesn't compile until it has its own words for an
 * empty table.
 */
const empty: Record<ApprovalFilter, { title: string; description: string }> = {
  mine: {
    title: 'Nothing waits for you',
    description: 'Contracts that you are asked to approve will stand here.',
  },
  open: {
    title: 'Nobody is being asked',
    description: 'A contract’s approval is asked for on its own page.',
  },
  closed: { title: 'Nothing decided yet', description: 'Decisions stay here for good.' },
}

/** What waits for approval, and what was decided. */
export default function ApprovalList() {
  const [filter, setFilter] = useState<ApprovalFilter>('mine')
  const { query, readOn, stats } = useContractApprovals(filter)
  const { open } = useFrame()
  const { day, date, figure } = useNotation()
  // Before the first rows arrive there is no data, and the empty list keeps the hook call in place
  // on every render, as React's rules for hooks require.
  const person = usePeople(query.data?.map(({ approver_id }) => approver_id) ?? [])
  // The array keeps its identity while person, day and date keep theirs. All three are used inside
  // the cells, so leaving one out would show stale names or dates.
  const columns = useMemo((): Column<ListedApproval>[] => {
    const today = localToday()
    return [
      {
        id: 'contract',
        header: 'Contract',
        minWidth: 190,
        sort: ({ contract }) => contract.title,
        cell: ({ contract }) => <span className="truncate font-medium">{contract.title}</span>,
      },
      {
        id: 'type',
        header: 'Type',
        width: 140,
        spare: 1,
        cell: ({ contract }) => typeLabel(contract.contract_type),
      },
      {
        id: 'value',
        header: 'Value',
        width: 130,
        align: 'right',
        spare: 3,
        sort: ({ contract }) => contract.value,
        cell: ({ contract }) => formatContractValue(contract.value, contract.currency),
      },
      {
        id: 'approver',
        header: 'Approver',
        width: 170,
        // Hands over the name, not the id, so that the order agrees with what the cell shows.
        sort: ({ approver_id }) => person(approver_id).name,
        cell: ({ approver_id }) => person(approver_id).name,
      },
      {
        id: 'status',
        header: 'Status',
        width: 170,
        // Hands over the stored word, not the label: “waiting” is compared as such, though the
        // cell reads “Asked later”.
        sort: ({ status }) => status,
        cell: ({ status }) => <ApprovalStatus status={status} />,
      },
      {
        id: 'due',
        header: 'Due',
        width: 120,
        spare: 4,
        sort: ({ due_date }) => due_date,
        // Only a pending request turns red, and only after its day has passed: due on 4 May, it is
        // plain on 4 May and red on 5 May. Decided or waiting ones stay plain however old they
        // are, and without a date there is a dash.
        cell: ({ due_date, status }) =>
          due_date ? (
            <span
              className={
                status === 'pending' && due_date < today
                  ? 'font-medium text-destructive'
                  : undefined
              }
            >
              {day(due_date)}
            </span>
          ) : (
            '—'
          ),
      },
      {
        id: 'asked',
        header: 'Asked',
        width: 120,
        spare: 2,
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => date(created_at),
      },
    ]
  }, [person, day, date])

  // Until the totals arrive, five placeholders hold the place of the five figures; change both
  // together.
  return (
    <>
      {stats ? (
        <FigureRow>
          <Figure label="Waiting for you" value={figure(stats.myPending)} />
          <Figure label="Pending" value={figure(stats.pending)} />
          <Figure label="Approved" value={figure(stats.approved)} />
          <Figure label="Changes requested" value={figure(stats.changesRequested)} />
          <Figure label="Rejected" value={figure(stats.rejected)} />
        </FigureRow>
      ) : (
        <LoadingFigures count={5} />
      )}
      <Toolbar>
        <SegmentedControl
          label="Which requests"
          value={filter}
          onValueChange={setFilter}
          options={[
            { value: 'mine', label: 'For you' },
            { value: 'open', label: 'Open' },
            { value: 'closed', label: 'Decided' },
          ]}
        />
      </Toolbar>
      <DataTable
        label="Approvals"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ contract_id }) => open(`contracts/${contract_id}/approvals`)}
        empty={<EmptyState icon={Stamp} {...empty[filter]} />}
      />
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
    </>
  )
}
