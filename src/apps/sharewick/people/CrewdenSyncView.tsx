import { CircleCheck, SearchX, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readDay } from '#lib/day.ts'
import { grantsEndingWith, liveGrantsOf, needsDecision } from '#lib/grants/leaving.ts'
import { readObject } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { LeaveDialog } from '../grants/LeaveDialog.tsx'
import { NewGrantDialog } from '../grants/NewGrantDialog.tsx'
import { useGrantBook } from '../grants/useGrantBook.ts'
import { type StatusWords, StoredStatus } from '../parts/StoredStatus.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useShareholders } from '../records/shareholders.ts'
import { CrewdenSyncEventCard } from './CrewdenSyncEventCard.tsx'
import { type Employee, fullName, linkOptionHolder, useCrewdenEmployees } from './employees.ts'
import { optionHoldersOf } from './optionHolders.ts'
import { knownAs, nameIn, type PeopleSyncEvent, useCrewdenSyncEvents } from './syncEvents.ts'

const statuses: StatusWords = {
  active: { label: 'Active', tone: 'success' },
  on_leave: { label: 'On leave', tone: 'warning' },
  probation: { label: 'Probation', tone: 'primary' },
  terminated: { label: 'Terminated', tone: 'destructive' },
  resigned: { label: 'Resigned', tone: 'neutral' },
}

/** Who joined and who left, with what equity has to do about it, and who of the staff holds shares. */
export default function CrewdenSyncView() {
  const { currentWorkspace } = useWorkspace()
  const { companyId, canEdit, navigate } = useEquity()
  const { day } = useColumns()
  const { query, updateStatus } = useCrewdenSyncEvents(currentWorkspace?.id, companyId)
  const staff = useCrewdenEmployees(currentWorkspace?.id)
  const { shareholders } = useShareholders(companyId)
  const { grants, today, query: grantsQuery } = useGrantBook()
  const [hired, setHired] = useState<PeopleSyncEvent>()
  const [leaver, setLeaver] = useState<PeopleSyncEvent>()
  const [search, setSearch] = useState('')
  const shown = useMemo(
    () =>
      staff.query.data?.filter((employee) =>
        matchesSearch(search, [fullName(employee), employee.email, employee.job_title]),
      ),
    [staff.query.data, search],
  )
  const holder = shareholders.find(({ id }) => id === hired?.shareholder_id)
  const optionHolders = optionHoldersOf(grants, shareholders)
  const holders = [
    { value: '', text: 'Not linked' },
    ...shareholders
      .filter((holder) => !holder.archived_at)
      .map(({ id, name }) => ({ value: id, text: name })),
    ...optionHolders.map(({ name, grantIds }) => ({
      value: grantIds[0] ?? '',
      text: name,
      detail: 'Options',
    })),
  ]
  const link = (employee: Employee, id: string) => {
    const holder = optionHolders.find(({ grantIds }) => grantIds[0] === id)
    return holder
      ? linkOptionHolder(employee.id, holder.grantIds)
      : staff.updateEmployee({ id: employee.id, sharewick_shareholder_id: id || null })
  }

  const lastDayIn = ({ payload }: PeopleSyncEvent) => readDay(readObject(payload).termination_date)
  const grantsOf = (event: PeopleSyncEvent) =>
    grantsEndingWith([null, lastDayIn(event)], liveGrantsOf(knownAs(event, shareholders), grants))
  const openExerciseQueue = async (event: PeopleSyncEvent) => {
    const held = grantsOf(event)
    if (held.length === 0) {
      toast.warning(`No live grant names ${nameIn(event)}`, {
        description: 'If they hold one under another name and address, record the leaving there.',
      })
    } else if (held.some((grant) => !grant.termination_date || needsDecision(grant, today))) {
      setLeaver(event)
    } else {
      await updateStatus(event.id, 'handled')
      navigate('grants/exercises')
    }
  }

  const columns: Column<Employee>[] = [
    {
      id: 'name',
      header: 'Employee',
      sort: fullName,
      cell: (employee) => <span className="font-medium">{fullName(employee)}</span>,
    },
    {
      id: 'role',
      header: 'Role',
      sort: (employee) => employee.job_title,
      cell: (employee) => employee.job_title,
    },
    {
      id: 'status',
      header: 'Status',
      width: 120,
      sort: (employee) => employee.employment_status,
      cell: ({ employment_status }) => <StoredStatus status={employment_status} words={statuses} />,
    },
    day('hired', 'Hired', 110, (employee) => employee.hire_date),
    {
      id: 'holder',
      header: 'Shareholder',
      width: 200,
      cell: (employee) => (
        <Combobox
          aria-label={`Shares of ${fullName(employee)}`}
          options={holders}
          most={100}
          value={employee.sharewick_shareholder_id ?? ''}
          disabled={!canEdit}
          onValueChange={(id) => link(employee, id)}
        />
      ),
    },
  ]

  return (
    <>
      <Section title="To follow up" description="People who joined or left since you last looked.">
        <QueryView
          query={query}
          failure="The events could not be loaded."
          empty={
            <EmptyHint
              icon={CircleCheck}
              title="Nothing to do"
              hint="Joiners and leavers will appear here."
            />
          }
        >
          {(events) => (
            <ul className="flex flex-col gap-2">
              {events.map((event) => (
                <li key={event.id}>
                  <CrewdenSyncEventCard
                    event={event}
                    onAcknowledge={() => updateStatus(event.id, 'handled')}
                    onDismiss={() => updateStatus(event.id, 'dismissed')}
                    onOpenExerciseQueue={
                      canEdit && grantsQuery.data ? () => openExerciseQueue(event) : undefined
                    }
                    onCreateGrant={canEdit ? () => setHired(event) : undefined}
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      <Section
        title="Staff"
        description="Link an employee to their shares or options, so that nothing vests once they left."
        actions={<SearchField label="Search staff" value={search} onValueChange={setSearch} />}
      >
        <DataTable
          label="Staff"
          columns={columns}
          rows={shown}
          query={staff.query}
          rowId={(employee) => employee.id}
          empty={
            search ? (
              <EmptyState icon={SearchX} title="Nobody found" />
            ) : (
              <EmptyState
                icon={Users}
                title="No staff yet"
                description="The people of your HR records appear here."
              />
            )
          }
        />
      </Section>
      {leaver && (
        <LeaveDialog
          name={nameIn(leaver)}
          grants={grantsOf(leaver)}
          lastDay={lastDayIn(leaver) ?? today}
          eventId={leaver.id}
          onSaved={() => navigate('grants/exercises')}
          onClose={() => setLeaver(undefined)}
        />
      )}
      {hired && holder && (
        <NewGrantDialog
          recipient={{
            recipientName: holder.name,
            recipientEmail: holder.email ?? '',
            employeeId: hired.employee_id ?? undefined,
          }}
          onAdded={() => updateStatus(hired.id, 'handled')}
          onClose={() => setHired(undefined)}
        />
      )}
    </>
  )
}
