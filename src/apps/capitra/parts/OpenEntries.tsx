import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { entryCommands } from '#core/registers/entryCommands.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { type Entry, nameOf, pluralOf, type Register } from '#core/registers/register.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { type OpenGroup, OpenRows } from './OpenRows.tsx'
import { useEntryScope } from './useEntryScope.ts'

interface OpenEntriesProps<Row extends Entry> {
  register: Register<Row>
  /** What a row says while it is closed. */
  head: (row: Row) => ReactNode
  /** What it says once it is open; a row without it doesn't open. */
  body?: (row: Row) => ReactNode
  /** Under headings, in their order. */
  groups?: (rows: readonly Row[]) => OpenGroup<Row>[]
  /** Only these, in this order. */
  arrange?: (rows: readonly Row[]) => readonly Row[]
  /** Several may be open at once. */
  keepsOpen?: boolean
  /** Left of the button that adds. */
  tools?: ReactNode
  /** Above the rows, from all entries. */
  summary?: (rows: readonly Row[]) => ReactNode
  /** A second way to fill an empty list. */
  offer?: { label: string; onClick: () => unknown }
}

/** A small list whose entries open where they stand, with all that can be done with them. */
export function OpenEntries<Row extends Entry>({
  register,
  head,
  body,
  groups,
  arrange = (rows) => rows,
  keepsOpen,
  tools,
  summary,
  offer,
}: OpenEntriesProps<Row>) {
  const { canEdit } = useFundraiseState()
  const scopeId = useEntryScope(register)
  const { query } = register.records.useList(scopeId)
  const [edited, setEdited] = useState<Row | 'new'>()
  const { id, noun, icon, hint, canAdd = true } = register
  const add: Command = {
    id: `${id}.add`,
    label: `Add ${noun}`,
    icon: Plus,
    available: canEdit && canAdd,
    run: () => setEdited('new'),
  }
  useCommands([add])
  const menuOf = (row: Row) =>
    canEdit && (
      <CommandMenu
        label={`Actions for ${nameOf(register, row)}`}
        commands={entryCommands(register, row, setEdited)}
      />
    )
  const isEmpty = query.data?.length === 0
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={icon as typeof Plus}
            title={`No ${pluralOf(register)} yet`}
            description={hint}
            command={canEdit && canAdd && add}
            secondaryAction={canEdit ? offer : undefined}
          />
        }
      >
        {(rows) => (
          <>
            {summary?.(rows)}
            <div className="flex flex-wrap items-center gap-2">
              {tools}
              {canEdit && canAdd && !isEmpty && (
                <CommandButton command={add} variant="default" className="ml-auto" />
              )}
            </div>
            <OpenRows
              groups={groups?.(arrange(rows)) ?? [{ key: '', rows: arrange(rows) }]}
              head={head}
              body={body}
              menu={menuOf}
              keepsOpen={keepsOpen}
            />
          </>
        )}
      </QueryView>
      {edited && (
        <RegisterDialog
          register={register}
          scopeId={scopeId}
          entry={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
