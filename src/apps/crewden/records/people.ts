import { useQuery } from '@tanstack/react-query'
import type { Row, RowChange, TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { FieldChoice } from '#core/registers/register.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'

/** Someone as colleagues see them. What comes after `employment_type` is for HR alone. */
export interface Person {
  id: string
  first_name: string
  last_name: string
  email: string | null
  phone: string | null
  job_title: string | null
  department_id: string | null
  manager_id: string | null
  avatar_url: string | null
  employment_type: string
  employment_status?: string
  hire_date?: Day | null
  termination_date?: Day | null
  leaves_as?: string | null
  /** In which money they are paid, and where payroll taxes them, for those who read what they earn. */
  pay_currency?: string | null
  pay_country?: string | null
}

export interface Directory {
  people: Person[]
  byId: Map<string, Person>
  /** Those who work here, to choose from. */
  choices: FieldChoice[]
  /** Everyone whom a record may name, also those who have left. */
  named: FieldChoice[]
}

export const nameOf = ({ first_name, last_name }: Pick<Person, 'first_name' | 'last_name'>) =>
  `${first_name} ${last_name}`

export const hasLeft = ({ employment_status }: Pick<Person, 'employment_status'>) =>
  employment_status === 'terminated' || employment_status === 'resigned'

/** Everyone here, read whole: some thousands of people are a moment's work. */
export const directoryOf = (workspaceId: string | undefined) =>
  tableQuery<Directory>({
    key: ['crewden-directory', workspaceId ?? null],
    tables: ['crewden_employees', 'ledgra_employees'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const people = (await callDatabase('crewden_directory', {
        p_workspace_id: workspaceId!,
      })) as unknown as Person[]
      const named = people.map((person) => ({
        value: person.id,
        label: nameOf(person),
        ...(person.job_title && { detail: person.job_title }),
        ...(hasLeft(person) && { isPast: true }),
      }))
      return {
        people,
        byId: new Map(people.map((person) => [person.id, person])),
        choices: named.filter(({ isPast }) => !isPast),
        named,
      }
    },
  })

/** What this person may do here, and which records are theirs. */
export interface Me {
  /** Their own records; the one in use comes first. */
  person_ids: string[]
  /** Of these, the ones on which others decide. */
  judged: string[]
  /** A guest who worked here once: payslips and papers are all that is left to read. */
  has_left: boolean
  is_hr: boolean
  handles_cases: boolean
  sees_pay: boolean
  edits_pay: boolean
  currency: string
  /** In which money people are paid here, unless something else was agreed. */
  pay_currency: string
  /** The same for this person. */
  own_currency: string | null
  /** Where the company is that pays people here. */
  company_country: string | null
  /** Whether finance keeps the books of a company here. */
  has_finance: boolean
  /** What they may do there. */
  runs_payroll: boolean
  claims_expenses: boolean
  /** Whether finance's own list of expenses opens to them. */
  opens_expenses: boolean
  /** Invites people, writes their contracts and enters days without pay. */
  hires: boolean
  /** The notices and policies that they have confirmed to have read. */
  acknowledged: string[]
  /** The companies whose pay runs they approve and pay. */
  pays_in: string[]
}

export const meIn = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['crewden-me', workspaceId ?? null],
    tables: [
      'crewden_employees',
      'crewden_roles',
      'crewden_acknowledgments',
      'workspace_members',
      'ledgra_members',
      'ledgra_companies',
    ],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('crewden_me', { p_workspace_id: workspaceId! })) as unknown as Me | null,
  })

export const departments = defineRecords({
  table: 'crewden_departments',
  key: 'crewden-departments',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  messages: {
    added: 'Department added',
    updated: 'Department saved',
    removed: 'Department deleted',
  },
  alsoChanges: ['crewden_employees'],
})

export interface EarlierTime {
  id: string
  /** Not known of those who returned long ago. */
  first_day: Day | null
  last_day: Day
}

/** All that HR keeps of somebody; of themselves, people read all but the notes on them. */
export type WholePerson = Person &
  Partial<Omit<Row<'crewden_employees'>, keyof Person>> & {
    workspace_id: string
    /** The times that they worked here before, the last one first. */
    earlier: EarlierTime[]
    /** The role of their account in the workspace, for HR. */
    place?: string | null
    /** An invitation waits for them. */
    is_invited?: boolean
  }

export const personOf = (id: string) =>
  tableQuery({
    key: ['crewden-person', id],
    tables: ['crewden_employees', 'ledgra_employees', 'workspace_invitations', 'workspace_members'],
    read: async () =>
      (await callDatabase('crewden_person', { p_id: id })) as unknown as WholePerson | null,
  })

/** What follows when somebody comes, changes or goes. */
const changed: readonly TableName[] = [
  'crewden_employees',
  'crewden_salaries',
  'crewden_applicants',
  'crewden_separations',
  'ledgra_employees',
  'workspace_members',
  'sharewick_crewden_sync_events',
  'sharewick_option_grants',
]

const people = defineRecords({
  table: 'crewden_employees',
  key: 'crewden-employees',
  scope: 'workspace_id',
  order: [['first_name', 'asc']],
  // What is personal is written here, and read by `personOf` alone.
  columns: ['id'],
  messages: { updated: 'Saved', removed: 'Record deleted' },
  alsoChanges: [...changed],
})

/** What colleagues don't read can't be compared either. */
const compared =
  'first_name last_name email phone job_title department_id manager_id employment_type'

/** Changes what HR knows of somebody, where it still stands as it did when the form was opened. */
export const changePerson = (person: WholePerson, change: RowChange<'crewden_employees'>) => {
  const stood = Object.keys(change).filter((key) => compared.split(' ').includes(key))
  const expected = stood.map((key) => [key, person[key as keyof WholePerson] ?? null])
  return people.update({ id: person.id, ...change }, Object.fromEntries(expected))
}
export const removePerson = people.remove

export const hire = (
  workspaceId: string,
  person: Partial<Person>,
  salary: { amount: number; currency: string } | null,
  applicantId?: string,
) =>
  write({
    run: () =>
      callDatabase('crewden_hire', {
        p_workspace_id: workspaceId,
        p_person: person as Json,
        ...(applicantId && { p_applicant_id: applicantId }),
        ...(salary && { p_salary: salary.amount, p_currency: salary.currency }),
      }),
    changes: changed,
    success: `${person.first_name} is on board`,
  })

export const setSalary = (
  personId: string,
  salary: number,
  currency: string,
  from: Day,
  reason: string,
) =>
  write({
    run: () =>
      callDatabase('crewden_set_salary', {
        p_employee_id: personId,
        p_salary: salary,
        p_currency: currency,
        p_from: from,
        ...(reason && { p_reason: reason }),
      }),
    changes: changed,
    success: 'Salary saved',
  })

export const dropSalary = (id: string) =>
  write({
    run: () => callDatabase('crewden_drop_salary', { p_id: id }),
    changes: changed,
    success: 'Taken back',
  })

export interface Leaving {
  lastDay: Day
  status: 'resigned' | 'terminated'
  /** Their account stays as it is, as for a founder who stays an investor. */
  keepsAccess: boolean
  /** To whom their people report afterwards. */
  successorId: string | null
}

export const leave = (personId: string, { lastDay, status, keepsAccess, successorId }: Leaving) =>
  write({
    run: () =>
      callDatabase('crewden_leave', {
        p_employee_id: personId,
        p_last_day: lastDay,
        p_status: status,
        p_keeps_access: keepsAccess,
        ...(successorId && { p_successor_id: successorId }),
      }),
    changes: changed,
    success: 'Last day saved',
  })

/** What becomes of the account of somebody who has left. */
export const settleAccess = (personId: string, keeps: boolean) =>
  write({
    run: () => callDatabase('crewden_settle_access', { p_employee_id: personId, p_keeps: keeps }),
    changes: changed,
    success: keeps ? 'Their account stays open' : 'They are a guest now',
  })

/** Takes a leaving back; whoever has left returns on a day. */
export const comeBack = (personId: string, firstDay?: Day) =>
  write({
    run: () =>
      callDatabase('crewden_return', {
        p_employee_id: personId,
        ...(firstDay && { p_first_day: firstDay }),
      }),
    changes: changed,
    success: 'Saved',
  })

export const takeReturnBack = (personId: string) =>
  write({
    run: () => callDatabase('crewden_take_return_back', { p_employee_id: personId }),
    changes: changed,
    success: 'Saved',
  })

export const correctTime = (id: string, firstDay: Day | null, lastDay: Day) =>
  write({
    run: () =>
      callDatabase('crewden_correct_time', {
        p_id: id,
        p_last_day: lastDay,
        ...(firstDay && { p_first_day: firstDay }),
      }),
    changes: changed,
    success: 'Saved',
  })

export const salariesOf = (personId: string) =>
  defineRecords({
    table: 'crewden_salaries',
    key: 'crewden-salaries',
    scope: 'employee_id',
    order: [['from_day', 'desc']],
  }).list(personId)

/** What a page of the app works with. */
export const useDirectory = (workspaceId: string | undefined) => useQuery(directoryOf(workspaceId))
