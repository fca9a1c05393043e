import { type PayFrequency, payFrequencies } from './countries.ts'
import type { EarlierTime, PayFactsOfHr } from './periodPay.ts'

/** Where someone's pay goes and which taxes apply. The company keeps it, also for people of HR. */
export interface PayDetails {
  country: string | null
  state_code: string | null
  national_id: string | null
  bank_account_number: string | null
  bank_routing_number: string | null
  bank_iban: string | null
  emirates_id: string | null
  labour_card_no: string | null
}

/** Someone whom payroll knows by itself, or the details it keeps of someone whom HR knows. */
export interface OwnEmployee extends PayDetails {
  id: string
  company_id: string
  name: string
  email: string | null
  department: string | null
  role: string | null
  employment_type: string
  hire_date: string | null
  /** Their last day here, once it is known. */
  termination_date: string | null
  salary: number | null
  hourly_rate: number | null
  pay_frequency: string
  is_active: boolean
  notes: string | null
  created_at: string
  updated_at: string
  /** The person of HR whose details these are. */
  crewden_id: string | null
}

/** Whoever may not see pay gets none of the facts about it. */
export interface HrEmployee extends Partial<PayFactsOfHr> {
  id: string
  first_name: string | null
  last_name: string | null
  email: string | null
  job_title: string | null
  department: string | null
  employment_type: string
  employment_status: string
  /** The times that they worked here before, the first one first. */
  earlier?: EarlierTime[]
  hire_date: string | null
  termination_date: string | null
  salary: number | string | null
  /** In which money; nothing where payroll knows them by itself. */
  salary_currency?: string | null
  notes: string | null
  created_at: string
  updated_at: string
}

export interface PayrollEmployee extends OwnEmployee, Partial<PayFactsOfHr> {
  /** The row that holds the details: their own, or the one beside HR's. None until some are entered. */
  details_id: string | null
  earlier?: EarlierTime[]
  salary_currency?: string | null
}

/** No uuid begins like this, so that an id says whose person it is. */
const hrPrefix = 'hr-'
export const isOfHr = ({ id }: Pick<PayrollEmployee, 'id'>): boolean => id.startsWith(hrPrefix)

/** What payroll calls the employment types of HR. */
const employmentTypes: Record<string, string> = {
  full_time: 'full_time',
  part_time: 'part_time',
  contract: 'contractor',
  freelance: 'contractor',
  intern: 'intern',
}

const activeStatuses = ['active', 'probation', 'on_leave']

const noDetails: PayDetails = {
  country: null,
  state_code: null,
  national_id: null,
  bank_account_number: null,
  bank_routing_number: null,
  bank_iban: null,
  emirates_id: null,
  labour_card_no: null,
}
const detailKeys = Object.keys(noDetails) as (keyof PayDetails)[]

export const detailsOf = (row: PayDetails): PayDetails =>
  Object.fromEntries(detailKeys.map((key) => [key, row[key]])) as unknown as PayDetails

const addressKey = (email: string | null) => email?.trim().toLowerCase() || undefined

/**
 * Everyone the company may pay: the people of HR, each with the details kept here, then those added here.
 * Details belong to the person they were entered for, else to whoever has their e-mail address.
 */
export function mergeEmployees(
  companyId: string,
  hr: readonly HrEmployee[],
  own: readonly OwnEmployee[],
): PayrollEmployee[] {
  const byPerson = new Map(own.flatMap((row) => (row.crewden_id ? [[row.crewden_id, row]] : [])))
  const known = new Set(hr.map(({ id }) => id))
  const byEmail = new Map<string, OwnEmployee>()
  for (const row of own) {
    const key = addressKey(row.email)
    const isTaken = row.crewden_id !== null && known.has(row.crewden_id)
    if (key && !isTaken && !byEmail.has(key)) byEmail.set(key, row)
  }
  const shown = new Set<string>()
  const people = hr.map((person): PayrollEmployee => {
    const key = addressKey(person.email)
    const details = byPerson.get(person.id) ?? (key ? byEmail.get(key) : undefined)
    if (details) shown.add(details.id)
    // Of two people with one address, the second doesn't get the account of the first.
    if (key) byEmail.delete(key)
    return {
      id: hrPrefix + person.id,
      company_id: companyId,
      name: `${person.first_name ?? ''} ${person.last_name ?? ''}`.trim(),
      email: person.email || null,
      department: person.department,
      role: person.job_title || null,
      employment_type: employmentTypes[person.employment_type] ?? 'full_time',
      ...(person.earlier?.length && { earlier: person.earlier }),
      hire_date: person.hire_date,
      termination_date: person.termination_date,
      salary: Number(person.salary) || null,
      ...(person.salary_currency && { salary_currency: person.salary_currency }),
      salaries: person.salaries,
      unpaid: person.unpaid,
      adjustments: person.adjustments,
      hourly_rate: null,
      pay_frequency: 'monthly',
      is_active: activeStatuses.includes(person.employment_status),
      notes: person.notes || null,
      created_at: person.created_at,
      updated_at: person.updated_at,
      crewden_id: person.id,
      details_id: details?.id ?? null,
      ...detailsOf(details ?? noDetails),
    }
  })
  const addresses = new Set(hr.flatMap(({ email }) => addressKey(email) ?? []))
  const others = own.filter(
    (row) => !shown.has(row.id) && !addresses.has(addressKey(row.email) ?? ''),
  )
  return [...people, ...others.map((row) => ({ ...row, details_id: row.id }))]
}

/**
 * Everyone by their id, and by the one they had here before HR knew them: pay runs from then still name it.
 */
export const peopleById = (people: readonly PayrollEmployee[]): Map<string, PayrollEmployee> =>
  new Map(
    people.flatMap((person) => [
      [person.id, person] as const,
      ...(person.details_id ? [[person.details_id, person] as const] : []),
    ]),
  )

/** Someone who was added here first may since have come from HR, and their leave stays theirs. */
export function underTodaysIds<Record extends { employee_id: string }>(
  records: readonly Record[],
  people: readonly PayrollEmployee[],
): Record[] {
  const today = new Map(people.map(({ id, details_id }) => [details_id, id]))
  return records.map((record) => ({
    ...record,
    employee_id: today.get(record.employee_id) ?? record.employee_id,
  }))
}

export const frequencyOf = ({ pay_frequency }: Pick<PayrollEmployee, 'pay_frequency'>) =>
  pay_frequency in payFrequencies ? (pay_frequency as PayFrequency) : 'monthly'
