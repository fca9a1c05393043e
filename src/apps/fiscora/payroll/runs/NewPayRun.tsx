import { useQuery } from '@tanstack/react-query'
import { Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { findCountry } from '#lib/ledger/countries.ts'
import { exactSum, typedNumber } from '#lib/number.ts'
import {
  findPayrollCountry,
  type PayFrequency,
  payFrequencies,
  payrollCountries,
  payrollCountryCodes,
} from '#lib/payroll/countries.ts'
import { taxTableNotes } from '#lib/payroll/taxTables.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useLeave } from '../leave/leave.ts'
import { useHomeCountry, usePayrollEmployees } from '../people/employees.ts'
import { endOfPeriod, lookAtPeriod, planPayRun } from './candidates.ts'
import { earlierPays } from './earlierPay.ts'
import { type LineToSave, payRuns, peopleInPayRuns, savePayRun, taxTables } from './payRuns.ts'
import { deductedFrom } from './payslipColumns.tsx'
import { RateField } from './RateField.tsx'

const countries = payrollCountryCodes.map((value) => ({
  value,
  label: payrollCountries[value].name,
}))
const frequencies = (Object.keys(payFrequencies) as PayFrequency[]).map((value) => ({
  value,
  label: payFrequencies[value].label,
}))

type PayCountry = (typeof payrollCountryCodes)[number]

/** Where a company is at home in a country whose taxes payroll doesn't know, nobody is taxed in another one by default. */
export function NewPayRun({ onClose }: { onClose: (id?: string) => void }) {
  const home = useHomeCountry()
  const { employees, query } = usePayrollEmployees()
  const address = readObject(useActiveCompany()?.address).country
  const [chosen, setCountry] = useState<PayCountry>()
  // It pays where its people are taxed.
  const abroad = home ? undefined : employees.map((each) => findPayrollCountry(each.country))
  const country = chosen ?? home ?? abroad?.find(Boolean)
  if (country) return <PlanPayRun country={country} onCountry={setCountry} onClose={onClose} />
  const place = findCountry(address)?.name ?? 'the country of this company'
  return (
    <div className="flex flex-col gap-4">
      <RecordHead title="New pay run" onBack={() => onClose()} />
      <QueryView query={query}>
        {() => (
          <>
            <Notice tone="warning" title={`Payroll can’t work out taxes in ${place}`}>
              It does in {countries.map(({ label }) => label).join(', ')}. Whoever is taxed in one
              of them can be paid here.
            </Notice>
            <Field label="Country" className="max-w-64">
              <Select
                options={countries}
                value={null}
                placeholder="Where they are taxed"
                onValueChange={setCountry}
              />
            </Field>
          </>
        )}
      </QueryView>
    </div>
  )
}

interface PlanPayRunProps {
  country: PayCountry
  onCountry: (country: PayCountry) => void
  onClose: (id?: string) => void
}

/** Chooses the period and who is paid. Everybody's pay is worked out while one looks. */
function PlanPayRun({ country, onCountry, onClose }: PlanPayRunProps) {
  const { companyId } = useCompanyContext()
  const home = useHomeCountry()
  const { money, day, currency: own } = useFinanceFormats()
  const { employees, query } = usePayrollEmployees()
  const leave = useLeave()
  const tables = taxTables.useList(companyId)
  const runs = payRuns.useList(companyId)

  const [frequency, setFrequency] = useState<PayFrequency>('monthly')
  const [typedStart, setStart] = useState<Day | null>()
  const [typedEnd, setEnd] = useState<Day | null>()
  const [typedPayDay, setPayDay] = useState<Day | null>()
  const [rate, setRate] = useState('')
  const excluded = useRowSelection()

  const currency = payrollCountries[country].currency
  const last = runs.rows.find(
    (run) => run.country === country && run.pay_frequency === frequency,
  )?.pay_period_end
  const start =
    typedStart === undefined
      ? last
        ? addDays(last, 1)
        : `${localToday().slice(0, 8)}01`
      : typedStart
  const end = typedEnd === undefined ? start && endOfPeriod(start, frequency) : typedEnd
  const payDay = typedPayDay === undefined ? end : typedPayDay
  const period = start && end ? lookAtPeriod(start, end, frequency) : undefined
  const hasPeriod = Boolean(period && !period.mistake && payDay)
  const paid = useQuery(peopleInPayRuns(companyId, start, end))
  const earlier = useQuery(
    earlierPays(
      companyId,
      start && payDay ? { country, pay_period_start: start, payment_date: payDay } : undefined,
    ),
  )
  const sources = [query, leave.query, tables.query, paid, earlier]
  const isReady = sources.every(({ data }) => data !== undefined)

  const plan = useMemo(() => {
    if (!isReady || !start || !end || !payDay || !hasPeriod) return undefined
    return planPayRun({
      employees,
      home,
      leave: leave.records,
      tables: tables.rows,
      paid: paid.data ?? {},
      earlier: earlier.data ?? {},
      period: {
        country,
        pay_frequency: frequency,
        pay_period_start: start,
        pay_period_end: end,
        payment_date: payDay,
      },
    })
  }, [
    isReady,
    hasPeriod,
    employees,
    home,
    leave.records,
    tables.rows,
    paid.data,
    earlier.data,
    country,
    frequency,
    start,
    end,
    payDay,
  ])

  // Everyone is in at first: what is remembered is whom the user left out.
  const included = useMemo(
    () => plan?.lines.filter((line) => !excluded.selected.has(line.employee_id)) ?? [],
    [plan, excluded.selected],
  )
  const ids = useMemo(() => included.map(({ employee_id }) => employee_id), [included])
  const selection = useMemo(
    () => ({
      selected: new Set(ids),
      toggle: excluded.toggle,
      select: (chosen: Iterable<string>) => {
        const kept = new Set(chosen)
        excluded.select(
          (plan?.lines ?? []).flatMap(({ employee_id }) =>
            kept.has(employee_id) ? [] : [employee_id],
          ),
        )
      },
      clear: () => excluded.select((plan?.lines ?? []).map(({ employee_id }) => employee_id)),
    }),
    [ids, plan, excluded],
  )
  const total = exactSum(included.map(({ net_pay }) => net_pay))

  const create: Command = {
    id: 'pay-run.create',
    label:
      included.length > 0 ? `Create ${counted(included.length, 'payslip')}` : 'Create payslips',
    shortcut: '⌘Enter',
    available: included.length > 0 && Boolean(start && end && payDay),
    run: async () => {
      const run = await savePayRun(
        companyId!,
        {
          country,
          currency,
          pay_frequency: frequency,
          pay_period_start: start!,
          pay_period_end: end!,
          payment_date: payDay!,
          ...(currency !== own && { exchange_rate: typedNumber(rate) }),
        },
        included,
        'Pay run created',
      )
      onClose(run.id)
    },
  }
  useCommands([create])

  const hasExtras = plan?.lines.some((line) => extrasOf(line) > 0) ?? false
  const columns = useMemo<Column<LineToSave>[]>(() => {
    const amount = (id: string, header: string, of: (line: LineToSave) => number) => ({
      id,
      header,
      width: 125,
      align: 'right' as const,
      sort: of,
      cell: (line: LineToSave) => (of(line) === 0 ? '—' : money(of(line), currency)),
    })
    return [
      {
        id: 'name',
        header: 'Employee',
        sort: ({ employee_name }) => employee_name,
        cell: ({ employee_name }) => employee_name,
      },
      {
        id: 'department',
        header: 'Department',
        hidden: true,
        sort: ({ department }) => department,
        cell: ({ department }) => department ?? '—',
      },
      amount('salary', 'Salary', ({ base_salary }) => base_salary),
      {
        id: 'unpaid',
        header: 'Unpaid',
        width: 90,
        align: 'right',
        sort: ({ unpaid_days }) => unpaid_days,
        cell: ({ unpaid_days }) => (unpaid_days ? plural(unpaid_days, 'day') : '—'),
      },
      ...(hasExtras ? [amount('extras', 'On top', extrasOf)] : []),
      amount('deductions', 'Deductions', deductedFrom),
      amount('net', 'Net pay', ({ net_pay }) => net_pay),
    ]
  }, [money, currency, hasExtras])

  const notes = payDay ? taxTableNotes(country, payDay, tables.rows) : []
  const stateless = country === 'US' ? included.filter(({ state_code }) => !state_code) : []
  if (stateless.length > 0) {
    const names = stateless.map(({ employee_name }) => employee_name)
    notes.push(`Without a state, and so without state tax: ${firstOf(names)}.`)
  }
  if (period?.note) notes.unshift(period.note)
  if (plan && plan.partly.length > 0) {
    const people = plan.partly.map(({ name, from, until }) =>
      [name, from && `from ${day(from)}`, until && `until ${day(until)}`].filter(Boolean).join(' '),
    )
    notes.push(`Paid for the days they work here: ${firstOf(people)}.`)
  }
  if (plan && plan.promisedElsewhere.length > 0) {
    notes.push(
      `Not paid here, since it was agreed in another currency than ${currency}: what comes on top for ${firstOf(plan.promisedElsewhere)}.`,
    )
  }
  const failed = sources.find(({ error }) => error)
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead title="New pay run" onBack={() => onClose()}>
        {included.length > 0 && (
          <p className="mr-2 text-muted-foreground">
            Net pay{' '}
            <span className="font-semibold text-foreground tabular-nums">
              {money(total, currency)}
            </span>
          </p>
        )}
        <CommandButton command={create} size="sm" variant="default" />
      </RecordHead>
      <div className="grid shrink-0 grid-cols-[repeat(auto-fit,minmax(min(100%,8.5rem),1fr))] gap-3">
        <Field label="Country">
          <Select options={countries} value={country} onValueChange={onCountry} />
        </Field>
        <Field label="Paid">
          <Select options={frequencies} value={frequency} onValueChange={setFrequency} />
        </Field>
        <Field label="Pay period from">
          <DatePicker value={start} onValueChange={setStart} />
        </Field>
        <Field label="Until" error={period?.mistake}>
          <DatePicker value={end} onValueChange={setEnd} />
        </Field>
        <Field label="Pay day">
          <DatePicker value={payDay} onValueChange={setPayDay} />
        </Field>
        {currency !== own && (
          <RateField
            currency={currency}
            day={payDay}
            value={rate}
            onChange={setRate}
            className="col-span-2"
          />
        )}
      </div>
      {notes.length > 0 && (
        <Notice tone="warning" className="shrink-0">
          {notes.map((note) => (
            <p key={note}>{note}</p>
          ))}
        </Notice>
      )}
      <DataTable
        label="People to pay"
        columns={columns}
        rows={isReady || !hasPeriod ? (plan?.lines ?? []) : undefined}
        query={{
          error: failed?.error ?? null,
          refetch: () => Promise.all(sources.map((source) => source.refetch())),
        }}
        rowId={idOf}
        fill
        selection={selection}
        empty={
          <EmptyState
            icon={Users}
            title={hasPeriod ? 'Nobody to pay' : 'Which days are paid?'}
            description={
              hasPeriod
                ? 'A pay run is for employees with a salary who are taxed in its country.'
                : 'Enter the pay period and the pay day.'
            }
          />
        }
      />
      {plan && plan.leftOut.length > 0 && (
        <Collapsible
          className="shrink-0"
          title={`${counted(plan.leftOut.length, 'employee')} left out`}
        >
          <ul className="grid max-h-40 grid-cols-2 gap-x-8 overflow-auto">
            {plan.leftOut.map(({ id, name, reason }) => (
              <li key={id} className="flex justify-between gap-4 py-0.5">
                <span className="truncate">{name}</span>
                <span className="shrink-0 text-muted-foreground">{reason}</span>
              </li>
            ))}
          </ul>
        </Collapsible>
      )}
    </div>
  )
}

/** What was agreed on top of the salary. */
const extrasOf = ({ bonus, untaxed_pay }: LineToSave) => exactSum([bonus, untaxed_pay])

/** The first few of a long list, and how many follow. */
const firstOf = (texts: readonly string[], most = 5): string =>
  texts.length > most + 1
    ? `${texts.slice(0, most).join(', ')} and ${texts.length - most} others`
    : texts.join(', ')

const idOf = ({ employee_id }: LineToSave) => employee_id
