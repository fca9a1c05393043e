/*
 * Lists the round's investors in a sortable table with search, a stage filter and commands for one
 * row or a whole selection. Data runs one way: the fundraise state gives the investors, a first
 * pass adds priority fields to each, a second filters them, and the table draws the outcome.
 * Commands go the other way, either straight to the state, to the desk through `ask`, or into the
 * local `dialog` state that opens one of two dialogs. Editing hangs on `canEdit`, and import,
 * sequences and merging are also held back for sample data.
 */
import {
  Ban,
  CalendarClock,
  ListPlus,
  Mail,
  Merge,
  MoveRight,
  Pencil,
  SearchX,
  Trash2,
  Undo2,
  Upload,
  UserPlus,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTableLook } from '#core/frame/useTableLook.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { computeInvestorPriority, type PriorityBand } from '#lib/fundraising/priority.ts'
import {
  type FundraiseInvestor,
  fundraiseStages,
  investorTypeLabel,
  stageIndex,
  stageLabel,
} from '#lib/fundraising/records.ts'
import { exactSum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { StageBadge, WarmthDot } from '../parts/marks.tsx'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { ChangeManyDialog } from './ChangeManyDialog.tsx'
import { ImportInvestorsDialog } from './ImportInvestorsDialog.tsx'
import { mergeInvestors } from './mergeInvestors.ts'

/**
 * An investor with the priority worked out for this render. The three added fields exist only here
 * and are computed anew, so they can feed columns and sorting without being part of the record.
 */
type Listed = FundraiseInvestor & { score: number; band: PriorityBand; next: string }

const rowId = ({ id }: Listed) => id
/**
 * Two values here are no stage ids. The empty one switches the stage test off, and `passed` is
 * compared against `passedOn`, because somebody who said no still keeps the stage they had
 * reached.
 */
const stageOptions = [
  { value: '', label: 'Any stage' },
  ...fundraiseStages.map(({ id, label }) => ({ value: id as string, label: label as string })),
  { value: 'passed', label: 'Said no' },
]

/** Every investor of the round, the most pressing first, to search, sort and change together. */
export default function InvestorTable() {
  const state = useFundraiseState()
  const { investors, activitiesOf, now, canEdit, isSample, userId } = state
  const { ask } = useDesk()
  const { money } = useMoney()
  const { day, figure } = useNotation()
  // The key carries the user id, so different users get different keys. Highest score first is the
  // starting order, and the result is spread into the table as props.
  const look = useTableLook(`capitra-investors-${userId}`, { column: 'score', direction: 'desc' })
  const [search, setSearch] = useState('')
  const [stage, setStage] = useState('')
  // One value holds three states: undefined for no dialog, `'import'` for the file import, and a
  // list of investors for changing those together. So the two dialogs can't be open at once.
  const [dialog, setDialog] = useState<'import' | readonly FundraiseInvestor[]>()
  const sought = useSettled(search, 150)
  // Investors without an owner add nothing, as `?? []` is flattened away, and the Set drops
  // repeats: owners a, none, a, b become a, b. The memo hands `usePeople` the same array until the
  // investors change.
  const owners = useMemo(
    () => [...new Set(investors.flatMap(({ ownerId }) => ownerId ?? []))],
    [investors],
  )
  const nameOf = usePeople(owners)

  // Kept apart from the filter below, so that typing or choosing a stage doesn't score everybody
  // again. The score is rounded before it is sorted or shown, so totals of 71.6 and 72.3 both
  // count as 72, while the band comes from the priority computation and isn't derived from the
  // rounded number.
  const scored = useMemo(
    (): Listed[] =>
      investors.map((investor) => {
        const found = computeInvestorPriority(investor, activitiesOf(investor.id), now)
        return {
          ...investor,
          score: Math.round(found.total),
          band: found.priority,
          next: found.suggestedAction,
        }
      }),
    [investors, activitiesOf, now],
  )
  // People who said no appear only under `passed`; “Any stage” means any stage among those still
  // open. The search reads the settled text, not each keystroke, and covers tags and sector focus
  // as well as name, firm and email.
  const rows = useMemo(
    () =>
      scored.filter(
        (one) =>
          (stage === 'passed' ? one.passedOn : !one.passedOn && (!stage || one.stage === stage)) &&
          matchesSearch(sought, [one.name, one.firm, one.email, ...one.tags, ...one.sectorFocus]),
      ),
    [scored, stage, sought],
  )

  const columns = useMemo((): Column<Listed>[] => {
    // Builds both money columns, which differ only in id, header and the field they read. Being
    // inside the memo, it picks up a new `money` when that changes.
    const amount = (id: string, header: string, key: 'committedAmount' | 'wiredAmount') => ({
      id,
      header,
      width: 120,
      align: 'right' as const,
      // `??` replaces only a missing amount, so a recorded 0 still sorts as a number.
      sort: (one: Listed) => one[key] ?? null,
      // A missing amount leaves the cell blank, whereas 0 is written out as money: “nothing
      // entered” and “nothing given” stay distinguishable.
      cell: (one: Listed) => (one[key] === undefined ? '' : money(one[key])),
      // Missing amounts are dropped before adding, since one undefined among the numbers has no
      // sum: 100, none, 50 reaches `exactSum` as 100, 50.
      total: (all: readonly Listed[]) => money(exactSum(all.flatMap((one) => one[key] ?? []))),
    })
    return [
      {
        id: 'name',
        header: 'Investor',
        width: 190,
        sort: ({ name }) => name,
        cell: ({ name, warmth }) => (
          <span className="flex min-w-0 items-center gap-2">
            <Avatar name={name} className="size-6" />
            <span className="truncate font-medium">{name}</span>
            <WarmthDot warmth={warmth} />
          </span>
        ),
      },
      {
        id: 'firm',
        header: 'Firm',
        width: 170,
        sort: ({ firm }) => firm,
        cell: ({ firm }) => firm,
      },
      {
        id: 'score',
        header: 'Priority',
        width: 96,
        align: 'right',
        sort: ({ score }) => score,
        cell: ({ score, band }) => (
          <span
            title={`Priority: ${band}`}
            className={band === 'critical' || band === 'high' ? 'font-semibold' : undefined}
          >
            {figure(score)}
          </span>
        ),
      },
      {
        id: 'stage',
        header: 'Stage',
        width: 140,
        // Sorts by position in the pipeline; sorting by label would put the stages in alphabetical
        // order.
        sort: (one) => stageIndex(one.stage),
        cell: (one) => <StageBadge stage={one.stage} />,
      },
      {
        id: 'next',
        header: 'Next step',
        width: 250,
        sort: ({ next }) => next,
        cell: ({ next }) => next,
      },
      {
        id: 'followUp',
        header: 'Follow-up',
        width: 110,
        sort: ({ nextFollowUpDate }) => nextFollowUpDate,
        cell: ({ nextFollowUpDate: at }) => (at ? day(at) : ''),
      },
      {
        id: 'contact',
        header: 'Last contact',
        width: 124,
        sort: ({ lastContactDate }) => lastContactDate,
        cell: ({ lastContactDate: at }) => (at ? day(at) : 'Never'),
      },
      amount('committed', 'Committed', 'committedAmount'),
      amount('wired', 'Wired', 'wiredAmount'),
      {
        id: 'type',
        header: 'Type',
        width: 120,
        // Sorts by the label that the cell shows, so that the order on screen matches the words
        // read there.
        sort: ({ type }) => investorTypeLabel(type),
        cell: ({ type }) => investorTypeLabel(type),
      },
      {
        id: 'owner',
        header: 'Looked after by',
        width: 130,
        // The name is looked up for sorting too, as ordering by owner id would look random to the
        // reader. This is why `nameOf` is among the dependencies of the memo.
        sort: ({ ownerId }) => (ownerId ? nameOf(ownerId).name : ''),
        cell: ({ ownerId }) => (ownerId ? nameOf(ownerId).name : ''),
      },
    ]
  }, [money, day, figure, nameOf])

  // The same command object serves `useCommands` and the toolbar button. The button repeats the
  // condition in order not to be drawn at all when importing isn't possible.
  const importFile: Command = {
    id: 'investor.import',
    label: 'Import',
    icon: Upload,
    available: canEdit && !isSample,
    run: () => setDialog('import'),
  }
  useCommands([importFile])
  const ids = (chosen: readonly Listed[]) => chosen.map(({ id }) => id)
  // Merges exactly two investors into one after asking. Being open outranks the stage: with A
  // passed at stage index 5 and B open at index 2, the first comparison puts B in front, so B is
  // kept and A goes. The stage index decides only when both are open or both passed, and a full
  // tie leaves the order of selection, as the sort is stable.
  const merge = async (two: readonly Listed[]) => {
    // Whoever has come further stays.
    const [kept, gone] = two.toSorted(
      (a, b) =>
        Number(Boolean(a.passedOn)) - Number(Boolean(b.passedOn)) ||
        stageIndex(b.stage) - stageIndex(a.stage),
    )
    // Destructuring gives undefined for a list that is too short, so this stops before the
    // question and also narrows both types.
    if (!kept || !gone) return
    const named = ({ name, firm }: Listed) => (firm ? `${name}, ${firm}` : name)
    const agreed = await confirm({
      title: `Make “${named(gone)}” and “${named(kept)}” one?`,
      description: `${kept.name} stays, at “${stageLabel(kept.stage)}”. Letters, meetings and amounts of both are then theirs. This can’t be taken back.`,
      confirmLabel: 'Merge',
    })
    // The order of the arguments matters: the first id survives, the second is merged into it.
    if (agreed) await mergeInvestors(kept.id, gone.id)
  }
  // Builds the commands for a single row as well as for a selection; the number chosen decides
  // which are offered and where “Change” leads. Only an explicit `available: false` is filtered
  // out at the end, so entries that leave it unset stay.
  const commandsFor = (chosen: readonly Listed[]): Command[] => {
    // A single row puts its own id into the command ids, which keeps the commands of different
    // rows apart. A larger selection shares the one word.
    const suffix = chosen.length === 1 ? chosen[0]?.id : 'chosen'
    // One open investor among the chosen makes this false, so a mixed selection is offered “Said
    // no”. Only when all of them have passed does the command bring them back.
    const hasPassed = chosen.every(({ passedOn }) => passedOn)
    return [
      {
        id: `investor.write.${suffix}`,
        label: 'Write',
        icon: Mail,
        available: chosen.some(({ email }) => email),
        run: () => ask({ kind: 'letter', investorIds: ids(chosen) }),
      },
      {
        id: `investor.sequence.${suffix}`,
        label: 'Add to a sequence',
        icon: ListPlus,
        available: !isSample && chosen.some(({ email }) => email),
        run: () => ask({ kind: 'sequence', investorIds: ids(chosen) }),
      },
      {
        id: `investor.change.${suffix}`,
        label: 'Change',
        icon: chosen.length === 1 ? Pencil : MoveRight,
        // One investor is edited in full through the desk; for several, the list itself becomes
        // the dialog state and opens `ChangeManyDialog` with their ids.
        run: () =>
          chosen.length === 1 ? ask({ kind: 'investor', investor: chosen[0] }) : setDialog(chosen),
      },
      {
        id: `investor.merge.${suffix}`,
        label: 'Merge',
        icon: Merge,
        available: !isSample && chosen.length === 2,
        run: () => merge(chosen),
      },
      {
        id: `investor.log.${suffix}`,
        label: 'Log activity',
        icon: CalendarClock,
        available: chosen.length === 1,
        run: () => ask({ kind: 'activity', investorId: chosen[0]?.id }),
      },
      {
        id: `investor.pass.${suffix}`,
        label: hasPassed ? 'Back into the round' : 'Said no',
        icon: hasPassed ? Undo2 : Ban,
        // Coming back sets `passedOn` and `passReason` to undefined explicitly, to clear both.
        // When marking as passed, spreading `false` adds no key, so `passReason` isn't part of
        // that change.
        run: () =>
          state.updateInvestors(ids(chosen), {
            passedOn: hasPassed ? undefined : state.today,
            ...(hasPassed && { passReason: undefined }),
          }),
      },
      {
        id: `investor.remove.${suffix}`,
        label: 'Delete',
        icon: Trash2,
        shortcut: 'Delete',
        destructive: true,
        run: () => state.removeInvestors(ids(chosen)),
      },
    ].filter(({ available }) => available !== false)
  }

  // The empty view asks for `investors`, not `rows`: with investors present, an empty table means
  // that search or stage found nobody, so adding a first name is offered only when there are none
  // at all.
  return (
    <>
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Stage"
          className="w-40"
          value={stage}
          onValueChange={setStage}
          options={stageOptions}
        />
        <div className="ml-auto flex items-center gap-2">
          {canEdit && !isSample && <CommandButton command={importFile} />}
        </div>
      </Toolbar>
      <DataTable
        label="Investors"
        columns={columns}
        rows={rows}
        rowId={rowId}
        fill
        {...look}
        onOpen={({ id }) => state.setSelectedInvestorId(id)}
        rowCommands={canEdit ? (one) => commandsFor([one]) : undefined}
        selectionCommands={canEdit ? commandsFor : undefined}
        selectionNote={(chosen) =>
          `${money(exactSum(chosen.flatMap(({ committedAmount }) => committedAmount ?? [])))} committed`
        }
        empty={
          investors.length > 0 ? (
            <EmptyState icon={SearchX} title="No investors found" />
          ) : (
            <EmptyState
              icon={UserPlus}
              title="No investors yet"
              description="Add the first name, or bring a list that you have."
              actionLabel={canEdit ? 'Add investor' : undefined}
              onAction={() => ask({ kind: 'investor' })}
              secondaryAction={
                canEdit && !isSample
                  ? { label: 'Import a file', onClick: () => setDialog('import') }
                  : undefined
              }
            />
          )
        }
      />
      {dialog === 'import' && <ImportInvestorsDialog onClose={() => setDialog(undefined)} />}
      {dialog && dialog !== 'import' && (
        <ChangeManyDialog
          title={`Change ${counted(dialog.length, 'investor')}`}
          ids={dialog.map(({ id }) => id)}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  )
}
