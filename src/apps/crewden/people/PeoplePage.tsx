/*
 * Lists the people of the workspace, narrowed by search, department and whether they have left,
 * and opens a person's page from a row. The filters work in memory on what useCrew already holds,
 * so changing them asks the server for nothing. HR gets more: status and first day as columns, the
 * choice to see who has left, and the command that opens the hiring dialog. PersonStatus, also
 * used by the head of a person's page, turns a record into one badge.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchX, UserPlus, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { matchesSearch } from '#lib/text.ts'
import { departments, hasLeft, nameOf, type Person } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { employmentStatuses } from './employment.ts'
import { HireDialog } from './HireDialog.tsx'

/** Everyone here. HR hires, and finds whoever has left. */
export default function PeoplePage() {
  const { workspaceId, directory, people, me } = useCrew()
  const { open } = useFrame()
  const { day: writeDay } = useNotation()
  const departmentList = useQuery(departments.list(workspaceId)).data
  const [search, setSearch] = useListState('search', '')
  const [department, setDepartment] = useListState('department', '')
  const [shown, setShown] = useListState('shown', 'here')
  const [isHiring, setHiring] = useState(false)

  // The rows stay undefined until the directory has data, so an empty array means that nobody
  // matched and not that nothing has loaded. All three conditions have to hold. The search looks
  // at name, e-mail, phone and job title, but not at the department, which has its own filter.
  const rows = useMemo(
    () =>
      directory.data &&
      people.filter(
        (person) =>
          (shown === 'here' ? !hasLeft(person) : hasLeft(person)) &&
          (!department || person.department_id === department) &&
          matchesSearch(search, [nameOf(person), person.email, person.phone, person.job_title]),
      ),
    [directory.data, people, shown, department, search],
  )
  // Memoised on the department list, the HR flag and the date notation, so typing in the search
  // field does not build new columns.
  const columns = useMemo<Column<Person>[]>(() => {
    // People carry only the id of their department. Until the list has loaded the map is empty,
    // and the department cells stay blank.
    const names = new Map(departmentList?.map(({ id, name }) => [id, name]))
    // Builds a column for a field shown as it stands. The id is both the name of the column and
    // the key read from the person, so it has to be a field of Person.
    const text = (id: keyof Person & string, header: string): Column<Person> => ({
      id,
      header,
      sort: (person) => person[id] ?? null,
      cell: (person) => person[id],
    })
    const all: Column<Person>[] = [
      {
        id: 'name',
        header: 'Name',
        minWidth: 200,
        sort: nameOf,
        cell: (person) => (
          <span className="flex items-center gap-2">
            <Avatar name={nameOf(person)} src={person.avatar_url} className="size-6" />
            <span className="truncate">{nameOf(person)}</span>
          </span>
        ),
      },
      text('job_title', 'Job title'),
      {
        id: 'department',
        header: 'Department',
        // Somebody without a department, or with one that is not in the list, sorts as null. The
        // sort goes by the name shown and not by the id.
        sort: ({ department_id }) => names.get(department_id ?? '') ?? null,
        cell: ({ department_id }) => names.get(department_id ?? ''),
      },
      text('email', 'E-mail'),
      { ...text('phone', 'Phone'), width: 140 },
    ]
    // Colleagues stop here. The two columns below are built only for HR.
    if (!me.is_hr) return all
    return [
      ...all,
      {
        id: 'status',
        header: 'Status',
        width: 130,
        // Sorts by the stored status, not by the badge. Somebody shown as "Leaving" therefore
        // stands among those who share their stored status.
        sort: ({ employment_status }) => employment_status ?? null,
        cell: (person) => <PersonStatus person={person} />,
      },
      {
        id: 'hired',
        header: 'First day',
        width: 120,
        sort: ({ hire_date }) => hire_date ?? null,
        cell: ({ hire_date }) => hire_date && writeDay(hire_date),
      },
    ]
  }, [departmentList, me.is_hr, writeDay])

  // One object serves the registered command, the toolbar button and the empty table, so label,
  // icon and shortcut stay the same in all three.
  const add: Command = {
    id: 'person.hire',
    label: 'Add employee',
    icon: UserPlus,
    shortcut: 'n',
    available: me.is_hr,
    run: () => setHiring(true),
  }
  // Registered for everybody, since a hook cannot be skipped; the available flag is what keeps it
  // to HR.
  useCommands([add])
  // Decides which empty state is shown. Looking at those who have left counts as a filter, so an
  // empty list there says "Nobody found" and does not offer to add the first employee.
  const isFiltered = search !== '' || department !== '' || shown !== 'here'

  return (
    <>
      <Toolbar>
        <SearchField label="Search people" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Department"
          className="w-48"
          value={department}
          onValueChange={setDepartment}
          options={[
            { value: '', label: 'All departments' },
            ...(departmentList ?? []).map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        {me.is_hr && (
          <Select
            aria-label="Who is shown"
            className="w-36"
            value={shown}
            onValueChange={setShown}
            options={[
              { value: 'here', label: 'Work here' },
              { value: 'gone', label: 'Have left' },
            ]}
          />
        )}
        {me.is_hr && (
          <div className="ml-auto">
            <CommandButton command={add} variant="default" />
          </div>
        )}
      </Toolbar>
      <DataTable
        label="People"
        columns={columns}
        rows={rows}
        query={directory}
        rowId={({ id }) => id}
        defaultSort={{ column: 'name', direction: 'asc' }}
        onOpen={({ id }) => open(`person/${id}`)}
        fill
        empty={
          isFiltered ? (
            <EmptyState icon={SearchX} title="Nobody found" />
          ) : (
            <EmptyState
              icon={Users}
              title="Nobody here yet"
              description="Everyone who works here, with their manager, papers and pay."
              command={me.is_hr && add}
            />
          )
        }
      />
      {isHiring && <HireDialog onClose={() => setHiring(false)} />}
    </>
  )
}

/** Where somebody stands. Whoever is about to leave, or to come, is marked for HR. */
export function PersonStatus({ person }: { person: Person }) {
  // Without a status, or with one that employmentStatuses does not list, there is no badge at all,
  // even if the person is leaving or yet to come.
  const look = employmentStatuses[person.employment_status ?? '']
  // Leaving is tested before coming, so somebody who is to leave before they have begun is marked
  // as leaving. Once the person has left, the mark gives way to the label of their status.
  const isLeaving = person.leaves_as && !hasLeft(person)
  // Strictly later than today: with a first day of 10 March, "Starts soon" shows up to 9 March and
  // the usual status from the 10th on.
  const isComing = person.hire_date && person.hire_date > localToday()
  if (!look) return null
  return isLeaving ? (
    <StatusBadge tone="warning">Leaving</StatusBadge>
  ) : isComing ? (
    <StatusBadge tone="primary">Starts soon</StatusBadge>
  ) : (
    <StatusBadge tone={look.tone}>{look.label}</StatusBadge>
  )
}
