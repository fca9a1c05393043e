/*
 * Shows the searchable, filterable list of matters and leads to a single matter, to the new-matter
 * dialog or to a deletion. Search text, filters and sort are folded into one wish, which drives
 * the paged query. The loaded rows then give the ids and responsible people that are looked up
 * separately to fill the remaining columns. The frame's route decides whether the dialog is open,
 * so opening and closing it is navigation and not local state.
 */
import { BriefcaseBusiness, Plus, SearchX, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { matterStatuses } from '#lib/legal/practice.ts'
import { optionsOf } from '../parts/looks.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { usePracticePeople } from '../parts/usePracticePeople.ts'
import { type Matter, matters } from '../records/matters.ts'
import { deleteMatter } from './deleteMatter.ts'
import { matterColumns } from './matterColumns.tsx'
import { useMatterStates } from './matterStates.ts'
import { areaOptions, NewMatterDialog } from './NewMatterDialog.tsx'

/**
 * Stands outside the component so that its identity stays the same between renders.
 */
const idOf = ({ id }: Matter) => id
/**
 * The matter columns that the search text is compared with.
 */
const columns = ['title', 'matter_number', 'client']

/** All matters of the practice, the one that somebody worked on last first. */
export default function JurivaMatters() {
  // Reading goes by scopeId, while adding a matter needs workspaceId as well as the right to edit.
  const { workspaceId, scopeId, userId, canEdit } = useJuriva()
  const { open, detail } = useFrame()
  const write = useNotation()
  const [search, setSearch] = useListState('search', '')
  const [only, setOnly] = useListState<{ status?: string; practice_area?: string }>('only', {})
  const [sort, setSort] = useListState<Sort>('sort', { column: '', direction: 'asc' })
  // The field shows search as it is typed, but the query takes this settled text.
  const text = useSettled(search)
  // The sort is left out while its column is empty, as it is at the start, so the query's own
  // order applies until a header is chosen.
  const wish = useMemo(
    () => ({ search: { text, columns }, only, ...(sort.column && { sort }) }),
    [text, only, sort],
  )
  const { query, readOn } = matters.usePages(scopeId, wish)
  // Kept by memo because useMatterStates builds its lookup anew whenever this array changes, and
  // the columns would follow.
  const ids = useMemo(() => query.data?.map(idOf) ?? [], [query.data])
  const state = useMatterStates(ids)
  const person = usePracticePeople(query.data?.map(({ responsible_id }) => responsible_id) ?? [])
  const shown = useMemo(
    () => matterColumns(write, { state, person }),
    // The person's name is looked up by a new function whenever one more is known.
    [write, state, person],
  )
  // Takes the old key out before adding the new value, so an empty choice leaves no key behind.
  // With { practice_area: 'contract' }, choosing '' gives {}, and the other filter is kept if
  // there is one.
  const choose = (key: keyof typeof only) => (value: string) =>
    setOnly(({ [key]: _, ...others }) => (value ? { ...others, [key]: value } : others))

  const add: Command = {
    id: 'matter.add',
    label: 'New matter',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    // The route comes back as detail 'new', which renders the dialog below.
    run: () => open('matters/new'),
  }
  useCommands([add])
  const commandsOf = (matter: Matter): Command[] => [
    {
      id: `matter.delete.${matter.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      // The answer is not needed here, since the list stays open whether or not the matter was
      // deleted.
      run: () => deleteMatter(matter),
    },
  ]
  // Tells a search without results from a practice without matters. It reads search and not the
  // settled text, so it holds from the first letter typed.
  const isNarrowed = Boolean(search || only.status || only.practice_area)
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search matters" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-36"
          value={only.status ?? ''}
          onValueChange={choose('status')}
          options={[{ value: '', label: 'Any status' }, ...optionsOf(matterStatuses)]}
        />
        <Select
          aria-label="Practice area"
          className="w-44"
          value={only.practice_area ?? ''}
          onValueChange={choose('practice_area')}
          options={[{ value: '', label: 'All Practice Areas' }, ...areaOptions]}
        />
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Matters"
        columns={shown}
        rows={scopeId ? query.data : undefined}
        query={query}
        rowId={idOf}
        fill
        order={{ sort, onSort: setSort }}
        onOpen={({ id }) => open(`matter-detail/${id}`)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No matters found" />
          ) : (
            <EmptyState
              icon={BriefcaseBusiness}
              title="No matters yet"
              description="Each case or mandate stands here, with everything about it."
              command={add}
            />
          )
        }
      />
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {detail === 'new' && canEdit && workspaceId && (
        <NewMatterDialog
          workspaceId={workspaceId}
          userId={userId}
          onOpened={(id) => open(`matter-detail/${id}`)}
          onClose={() => open('matters')}
        />
      )}
    </>
  )
}
