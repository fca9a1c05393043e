/*
 * Shows one kind of record as a list with its cards, buttons and dialogs, all driven by the
 * module's description. The register from `useModuleRegister` is the base; the memo lays the
 * user's rights, the narrowing to one person, the row commands and the card over it. Assigning and
 * asking do not write at once: their commands put the row into state, which mounts the matching
 * dialog beside the list, and closing it clears that state. The dialogs then do the writing
 * through the module's records.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import type { Register } from '#core/registers/register.ts'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation, writeMoney } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { localToday, readDay } from '#lib/day.ts'
import { decides, type ModuleEntry, mayAdd, moduleRecords } from '../records/asRegister.ts'
import type { CardLook, Told } from '../records/cardLook.ts'
import type { Module } from '../records/module.ts'
import { nameOf } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { AssignDialog } from './AssignDialog.tsx'
import { ownActions, rowActions } from './moduleActions.ts'
import { RecordCard } from './RecordCard.tsx'
import { useModuleRegister } from './useModuleRegister.ts'

interface ModulePageProps {
  module: Module
  /** Further buttons, left of the one that adds. */
  buttons?: ReactNode
  /** Only what is about this person. */
  aboutId?: string
}

/** One kind of record: what belongs here, the list, and all that can be done with it. */
export function ModulePage({ module, buttons, aboutId }: ModulePageProps) {
  const { workspaceId, directory, choices, byId, me } = useCrew()
  const own = useModuleRegister(module)
  const { day: writeDay } = useNotation()
  // The row whose dialog is open, or undefined while none is. The row is kept as it was when its
  // button was pressed.
  const [asked, setAsked] = useState<ModuleEntry>()
  const [assigned, setAssigned] = useState<ModuleEntry>()

  // The register is rebuilt only when one of the listed dependencies changes. Whatever else the
  // functions inside come to read must be added there, or they keep working with old values.
  const register = useMemo((): Register<ModuleEntry> => {
    const told = (row: ModuleEntry): Told => ({
      today: localToday(),
      // A missing id and an id that is not in the directory both give `gone`, so a card can choose
      // its own wording for them.
      who: (id, gone = 'Unknown') => {
        const person = id ? byId.get(id) : undefined
        return person ? nameOf(person) : gone
      },
      // Null gives no text at all, which keeps an unknown amount apart from 0. A row without a
      // currency is written in the user's own.
      money: (amount) =>
        amount === null ? '' : writeMoney(Number(amount), String(row.currency ?? me.currency)),
      day: (day) => (readDay(day) ? writeDay(readDay(day)!) : ''),
      // Cuts a closing four-digit year, together with the space and comma before it. A notation
      // that puts the year elsewhere is left as it is.
      short: (day) => (readDay(day) ? writeDay(readDay(day)!).replace(/,? \d{4}$/, '') : ''),
    })
    const look = module.card as CardLook<ModuleEntry> | undefined
    const { asks } = module
    // Only the first person column counts as the subject. It is undefined for a module without
    // people, and `aboutId` then filters nothing.
    const [subject] = module.people
    // Offered only while the row is open, the user may decide, and the row's status is among those
    // the question starts from. A row without a status never matches `from` unless that lists an
    // empty string.
    const ask = (row: ModuleEntry): Command[] =>
      asks && own.isOpen?.(row) && decides(module.right, me) && asks.from.includes(row.status ?? '')
        ? [{ id: `${own.id}.ask.${row.id}`, label: asks.verb, run: () => setAsked(row) }]
        : []
    // Unlike `ask`, this does not look at whether the row is open.
    const assign = (row: ModuleEntry): Command[] =>
      module.assigns && decides(module.right, me)
        ? [
            {
              id: `${own.id}.assign.${row.id}`,
              label: row[module.assigns] ? 'Reassign' : 'Assign',
              run: () => setAssigned(row),
            },
          ]
        : []
    // Others review those who report to them, and whom HR asks them to.
    const reviewsNobody =
      module.table === 'crewden_reviews' &&
      !me.is_hr &&
      ![...byId.values()].some(({ manager_id }) => me.person_ids.includes(manager_id ?? ''))
    // Order matters: `own` comes first so that the later keys replace its values. Spreading
    // `false` or `undefined` adds nothing, so a condition that fails leaves the base register as
    // it is.
    return {
      ...own,
      ...(reviewsNobody && { canAdd: false }),
      ...(aboutId && subject && { only: { [subject]: aboutId } }),
      // The same `ask` and `assign` commands appear here and on the card, but those of
      // `ownActions` stand on the card alone and those of `rowActions` in this list alone.
      actions: (row) => [...ask(row), ...assign(row), ...rowActions(module, row, me)],
      card:
        look &&
        ((row, status, next) => (
          <RecordCard
            row={row}
            look={look}
            register={own}
            status={status}
            // First, as it goes once it is pressed: no other button shall slide below the pointer.
            next={[...ownActions(module, row, me), ...next, ...ask(row), ...assign(row)]}
            onChange={
              mayAdd(module.right, me) && own.isOpen?.(row)
                ? (change) => moduleRecords(module).update({ id: row.id, ...change } as never)
                : undefined
            }
            told={told(row)}
          />
        )),
    }
  }, [module, own, me, byId, writeDay, aboutId])

  return (
    <QueryView query={directory}>
      {() => (
        <>
          <p className="shrink-0 text-muted-foreground">{module.hint}</p>
          <RegisterView
            key={module.table}
            register={register}
            scopeId={workspaceId}
            canEdit={mayAdd(module.right, me)}
            buttons={buttons}
          />
          {assigned && (
            <AssignDialog
              module={module}
              row={assigned}
              people={choices}
              onClose={() => setAssigned(undefined)}
            />
          )}
          {asked && module.asks && (
            <AskDialog module={module} row={asked} onClose={() => setAsked(undefined)} />
          )}
        </>
      )}
    </QueryView>
  )
}

interface AskDialogProps {
  module: Module
  row: ModuleEntry
  onClose: () => void
}

/** Asks for the text that comes with a status. */
function AskDialog({ module, row, onClose }: AskDialogProps) {
  const [text, setText] = useState('')
  // The defaults only satisfy the types: ModulePage mounts this dialog only when `module.asks` is
  // set.
  const { verb = '', status, column = '' } = module.asks ?? {}
  return (
    <FormDialog
      title={verb}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The status from when the dialog was opened is handed along as the expected one, since
        // somebody else may have moved the record on in the meantime.
        const expected = { status: row.status } as never
        // Status and text go in one update, so the status is not written without the text that
        // explains it.
        await moduleRecords(module).update(
          { id: row.id, status, [column]: text } as never,
          expected,
        )
      }}
    >
      <Field label="What came of it">
        <Textarea required value={text} onChange={(event) => setText(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
