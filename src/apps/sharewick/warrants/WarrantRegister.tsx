import { CircleCheck, Pencil, Plus, ScrollText } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { openWarrantShares } from '#lib/equity/fullyDiluted.ts'
import { freeNotesOf } from '#lib/notes/blocks.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useNames } from '../parts/useNames.ts'
import { useWarrants, type Warrant } from '../records/warrants.ts'
import { WarrantDialog } from './WarrantDialog.tsx'
import { WarrantExerciseDialog } from './WarrantExerciseDialog.tsx'
import { exerciseTypes, remaining, statusToday, warrantStatuses } from './warrantStatuses.ts'

export default function WarrantRegister() {
  const { companyId, canEdit } = useEquity()
  const { count, money, day } = useColumns()
  const { query, archiveWarrant, restoreWarrant, deleteWarrant } = useWarrants(companyId)
  const { nameOf } = useNames()
  const [edited, setEdited] = useState<Warrant | 'new'>()
  const [exercised, setExercised] = useState<Warrant>()

  const add: Command = {
    id: 'warrant.add',
    label: 'Add warrant',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<Warrant>[]>(
    () => [
      {
        id: 'holder',
        header: 'Holder',
        sort: (warrant) => warrant.holder_name,
        cell: ({ holder_name, archived_at }) => (
          <RecordName name={holder_name} archived_at={archived_at} />
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 150,
        sort: statusToday,
        cell: (warrant) => (
          <StoredStatus
            status={statusToday(warrant)}
            words={warrantStatuses}
            archived={warrant.archived_at !== null}
          />
        ),
      },
      {
        id: 'class',
        header: 'Share class',
        cell: (warrant) => nameOf(warrant.share_class_id),
      },
      count('shares', 'Shares', 120, (warrant) => warrant.shares),
      count('remaining', 'Remaining', 120, remaining),
      money('strike', 'Strike price', 120, (warrant) => warrant.strike_price),
      day('issued', 'Issued', 110, (warrant) => warrant.issue_date),
      day('expires', 'Expires', 110, (warrant) => warrant.expiration_date),
      {
        id: 'exercise',
        header: 'Exercise',
        width: 120,
        hidden: true,
        cell: (warrant) =>
          exerciseTypes.find(({ value }) => value === warrant.exercise_type)?.label ??
          warrant.exercise_type,
      },
      {
        id: 'round',
        header: 'Round',
        width: 120,
        hidden: true,
        cell: (warrant) => nameOf(warrant.linked_round_id),
      },
      {
        id: 'shareholder',
        header: 'Shareholder',
        width: 160,
        hidden: true,
        cell: (warrant) => nameOf(warrant.holder_shareholder_id),
      },
      {
        id: 'notes',
        header: 'Notes',
        width: 200,
        hidden: true,
        cell: (warrant) => {
          const notes = freeNotesOf(warrant.notes)
          return <i title={notes}>{notes}</i>
        },
      },
    ],
    [nameOf, count, money, day],
  )

  const commandsOf = (warrant: Warrant): Command[] => [
    {
      id: `warrant.exercise.${warrant.id}`,
      label: 'Record exercise',
      icon: CircleCheck,
      available: canEdit && openWarrantShares(warrant, localToday()) > 0,
      run: () => setExercised(warrant),
    },
    {
      id: `warrant.edit.${warrant.id}`,
      label: 'Edit warrant',
      icon: Pencil,
      available: canEdit && !warrant.archived_at,
      run: () => setEdited(warrant),
    },
    archiveCommand({
      kind: 'warrant',
      record: warrant,
      noun: 'warrant',
      available: canEdit,
      archive: archiveWarrant,
      restore: restoreWarrant,
    }),
    deleteCommand({
      id: `warrant.delete.${warrant.id}`,
      label: 'Delete warrant',
      available: canEdit,
      title: `Delete warrant for ${warrant.holder_name}?`,
      remove: () => deleteWarrant(warrant.id),
    }),
  ]

  return (
    <>
      {canEdit && (
        <Toolbar className="justify-end">
          <CommandButton command={add} size="sm" variant="default" />
        </Toolbar>
      )}
      <DataTable
        label="Warrants"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={(warrant) => warrant.id}
        onOpen={(warrant) => canEdit && !warrant.archived_at && setEdited(warrant)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={ScrollText}
            title="No warrants yet"
            description="Rights to buy shares at a fixed price will be listed here."
            {...(canEdit && { actionLabel: 'Add warrant', onAction: () => setEdited('new') })}
          />
        }
      />
      {edited && (
        <WarrantDialog
          warrant={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {exercised && (
        <WarrantExerciseDialog warrant={exercised} onClose={() => setExercised(undefined)} />
      )}
    </>
  )
}
