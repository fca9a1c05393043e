import { FileSignature, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { type SafeInstrument, useSafes } from '../records/safes.ts'
import { SafeDialog } from './SafeDialog.tsx'
import { useSafeColumns } from './safeColumns.tsx'
import { instrumentLabel } from './safeWords.ts'

/** The SAFEs and notes of the company, and what each turns into. */
export default function SafeRegister() {
  const { companyId, canEdit } = useEquity()
  const { allSafes, query, archiveSAFE, restoreSAFE, deleteSAFE } = useSafes(companyId)
  const columns = useSafeColumns(allSafes)
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<SafeInstrument | 'new'>()

  const add: Command = {
    id: 'safe.add',
    label: 'Add SAFE or note',
    icon: Plus,
    group: 'Instruments',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const commandsOf = (safe: SafeInstrument): Command[] => [
    {
      id: `safe.edit.${safe.id}`,
      label: 'Edit terms',
      icon: Pencil,
      available: canEdit && !safe.archived_at,
      run: () => setEdited(safe),
    },
    archiveCommand({
      kind: 'safe',
      record: safe,
      available: canEdit,
      archive: archiveSAFE,
      restore: restoreSAFE,
    }),
    deleteCommand({
      id: `safe.delete.${safe.id}`,
      // Shares in the cap table came from a converted one.
      label: safe.status === 'converted' ? 'Converted ones stay' : 'Delete',
      available: canEdit && safe.status !== 'converted',
      title: `Delete the ${instrumentLabel(safe)} of ${safe.investor_name}?`,
      remove: () => deleteSAFE(safe.id),
    }),
  ]

  const rows = query.data?.filter((safe) => matchesSearch(search, [safe.investor_name]))

  return (
    <>
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        {canEdit && <CommandButton command={add} variant="default" size="sm" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="SAFEs and notes"
        columns={columns}
        rows={rows}
        query={query}
        rowId={(safe) => safe.id}
        onOpen={(safe) => canEdit && !safe.archived_at && setEdited(safe)}
        rowCommands={canEdit ? commandsOf : undefined}
        fill
        empty={
          allSafes.length > 0 ? (
            <EmptyState icon={FileSignature} title="No investor of this name" />
          ) : (
            <EmptyState
              icon={FileSignature}
              title="No SAFEs or notes yet"
              description="Money that becomes shares in a later round will be listed here."
              {...(canEdit && {
                actionLabel: 'Add SAFE or note',
                onAction: () => setEdited('new'),
              })}
            />
          )
        }
      />
      {edited && (
        <SafeDialog
          safe={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
