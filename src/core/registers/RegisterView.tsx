/*
 * Shows a register's entries with search and status filter, and opens the dialogs in which they
 * are read, added or changed. What is typed or chosen goes into local state, from there to
 * `useEntries`, and its data comes back as `rows` for either cards or a `DataTable`. Two further
 * states, `edited` and `read`, decide which dialog is open; presses on entries, the add command
 * and the commands of a row work by setting them. `canEdit` together with the register's own flags
 * settles which of these are offered.
 */
import { Plus, SearchX } from 'lucide-react'
import { type ReactNode, use, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState, SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { capitalize, matchesSearch } from '#lib/text.ts'
import { EntryDialog } from './EntryDialog.tsx'
import { entryCommands, nextSteps } from './entryCommands.ts'
import { RegisterDialog } from './RegisterDialog.tsx'
import { type Entry, nameOf, pluralOf, type Register, statusOf, textOf } from './register.ts'
import { EntryStatus, registerColumns } from './registerColumns.tsx'
import { useEntries } from './useEntries.ts'

interface RegisterViewProps<Row extends Entry> {
  /** Defined outside the component, or remembered, so that it stays the same. */
  register: Register<Row>
  /** Whose entries they are; nothing is asked for without it. */
  scopeId: string | undefined
  /** Whether this person may add and change entries. */
  canEdit: boolean
  /** Further buttons, left of the one that adds. */
  buttons?: ReactNode
  /** Leaves out the button that adds, where the screen has one of its own. */
  addsElsewhere?: boolean
  /** In place of the register's own dialog. */
  dialog?: (entry: Row | undefined, close: () => void) => ReactNode
  /** A press on an entry, in place of the dialog. */
  onOpen?: (row: Row) => void
  /** Among others on a screen, where the list is as long as its rows and doesn't scroll by itself. */
  isPart?: boolean
}

/** A register's whole screen: search, filter, list or cards, dialog and what can be done with each entry. */
export function RegisterView<Row extends Entry>({
  register,
  scopeId,
  canEdit,
  buttons,
  addsElsewhere,
  dialog,
  onOpen,
  isPart = false,
}: RegisterViewProps<Row>) {
  const {
    id,
    noun,
    icon,
    hint,
    fields,
    statuses,
    card,
    isLong,
    isReadable,
    canAdd = true,
    canChange = true,
  } = register
  const [search, setSearch] = useState('')
  // The empty string means any status, the same value as the first option of the select below.
  const [status, setStatus] = useState('')
  // Holds 'new' for an entry to add, a row for one to change, and undefined while no dialog is
  // open. The row is kept as it stood when pressed, not looked up again by its id, so
  // `RegisterDialog` compares with what its writer saw on opening.
  const [edited, setEdited] = useState<Row | 'new'>()
  const [read, setRead] = useState<Row>()
  const write = useNotation()
  const [sort, setSort] = useState<Sort>()
  // The memo holds only while `register` stays the same object; one built during render would make
  // new columns each time.
  const columns = useMemo(() => registerColumns(register, write), [register, write])
  const { query, readOn } = useEntries(register, scopeId, { search, status, sort })
  const all = query.data
  // A long register's rows pass untouched, as search and status were already handed to
  // `useEntries`. For the others both conditions must hold, and the search looks at the text of
  // every field, even one that the list leaves out. While there is no data, `rows` stays
  // undefined, which is not the same as an empty list.
  const rows = useMemo(
    () =>
      isLong
        ? all
        : all?.filter(
            (row) =>
              (!status || statusOf(register, row) === status) &&
              matchesSearch(
                search,
                fields.map((field) => textOf(row, field)),
              ),
          ),
    [all, register, fields, status, search, isLong],
  )

  // Needs a scope too, since `records.add` writes it into the new entry; without one the dialog
  // below isn't drawn either.
  const add: Command = {
    id: `${id}.add`,
    label: `Add ${noun}`,
    icon: Plus,
    available: canEdit && canAdd && Boolean(scopeId),
    run: () => setEdited('new'),
  }
  useCommands([add])
  const close = () => setEdited(undefined)
  // A register without `isOpen` counts each entry as open. This is asked per row, so one list can
  // hold entries that open for editing beside others that are only read.
  const mayChange = (row: Row) => canEdit && canChange && (register.isOpen?.(row) ?? true)
  const press = (row: Row) => {
    if (mayChange(row)) setEdited(row)
    else if (isReadable) setRead(row)
  }
  // `onOpen` replaces `press` altogether, with its check of `mayChange`. Undefined means that
  // entries can't be pressed: cards then get no button laid over them. Where only editing is
  // allowed, a press on a closed entry does nothing.
  const open = onOpen ?? ((canEdit && canChange) || isReadable ? press : undefined)
  // `setEdited` serves as the edit callback, so "Edit" in the menu opens the same dialog as a
  // press. Undefined leaves the menu out.
  const commandsOf = canEdit ? (row: Row) => entryCommands(register, row, setEdited) : undefined

  const isSecondOffer = use(SecondOfferContext)
  // "Found" is for a list that filtering emptied, "yet" for a register without entries. For a long
  // register `rows` is `all` itself, so its length can't tell the two apart; that is why search
  // and status are asked as well.
  const empty =
    (all && all.length > 0) || search || status ? (
      <EmptyState icon={SearchX} title={`No ${pluralOf(register)} found`} />
    ) : (
      <EmptyState
        isSecondOffer
        icon={icon as typeof Plus}
        title={`No ${pluralOf(register)} yet`}
        description={hint}
        command={canEdit && add}
      />
    )

  // In a card, the button that opens it lies over the whole surface, and the menu comes after the
  // `Card` rather than inside it, so that it stays on top and its presses don't open the entry.
  // `QueryView` gets the filtered `rows` in place of the query's data, or `empty` would not appear
  // for a search without matches.
  return (
    <>
      <Toolbar>
        <SearchField
          label={`Search ${pluralOf(register)}`}
          value={search}
          onValueChange={setSearch}
        />
        {statuses && (
          <Select
            aria-label="Status"
            className="w-40"
            value={status}
            onValueChange={setStatus}
            options={[
              { value: '', label: 'Any status' },
              ...Object.entries(statuses.values).map(([value, { label }]) => ({ value, label })),
            ]}
          />
        )}
        <div className="ml-auto flex flex-wrap items-center gap-2">
          {buttons}
          {canEdit && canAdd && !addsElsewhere && (
            <CommandButton command={add} variant={isSecondOffer ? 'outline' : 'default'} />
          )}
        </div>
      </Toolbar>
      {card ? (
        <QueryView query={{ ...query, data: rows }} empty={empty}>
          {(shown) => (
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3">
              {shown.map((row) => (
                <li key={row.id} className="relative">
                  <Card interactive={Boolean(open)} className="flex h-full flex-col gap-2 pr-12">
                    {card(
                      row,
                      statuses && <EntryStatus register={register} row={row} />,
                      canEdit ? nextSteps(register, row) : [],
                    )}
                    {open && (
                      <button
                        type="button"
                        aria-label={`Open ${String(row[fields[0]?.key as keyof Row] ?? noun)}`}
                        className="absolute inset-0 rounded-lg"
                        onClick={() => open(row)}
                      />
                    )}
                  </Card>
                  {commandsOf && (
                    <CommandMenu
                      label={`Actions for ${nameOf(register, row)}`}
                      className="absolute top-3 right-3"
                      commands={commandsOf(row)}
                    />
                  )}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      ) : (
        <DataTable
          label={capitalize(pluralOf(register))}
          columns={columns}
          rows={rows}
          query={query}
          groups={register.groups}
          fill={!isPart}
          order={isLong ? { sort: sort ?? unsorted, onSort: setSort } : undefined}
          rowId={idOf}
          onOpen={open}
          rowCommands={commandsOf}
          empty={empty}
        />
      )}
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {read && <EntryDialog register={register} entry={read} onClose={() => setRead(undefined)} />}
      {edited &&
        scopeId &&
        (dialog ? (
          dialog(edited === 'new' ? undefined : edited, close)
        ) : (
          <RegisterDialog
            register={register}
            scopeId={scopeId}
            entry={edited === 'new' ? undefined : edited}
            onClose={close}
          />
        ))}
    </>
  )
}

/** In the order that the records have by themselves. */
const unsorted: Sort = { column: '', direction: 'asc' }

/**
 * Outside the component, so that the table gets the same function at each render.
 */
const idOf = (row: Entry) => row.id
