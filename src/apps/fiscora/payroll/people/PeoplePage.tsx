/*
 * Lists the people whom the company may pay and opens the dialog that adds or edits them. The
 * merged list from usePayrollEmployees is narrowed by the search text and the chosen group, then
 * shown in a table whose columns work out country, currency and account from each person and the
 * home country. One state, opened, controls the dialog, and it is set by the add command or by
 * opening a row. Both ways need the right to edit the payroll.
 */
import { IdCard, SearchX, UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { payFrequencies, payrollCountries } from '#lib/payroll/countries.ts'
import { frequencyOf, isOfHr, type PayrollEmployee } from '#lib/payroll/people.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { EmployeeDialog } from './EmployeeDialog.tsx'
import { useHomeCountry, usePayrollEmployees } from './employees.ts'
import { countryOf, hasAccount } from './payDetails.ts'

const shownPeople = [
  { value: 'active', label: 'Employed' },
  { value: 'account', label: 'Without a bank account' },
  { value: 'all', label: 'Everyone' },
] as const
/**
 * Derived from the list above, so a new option widens the type by itself. The filter in rows needs
 * a look too: it treats every value except 'all' as employed people only.
 */
type Shown = (typeof shownPeople)[number]['value']

export default function PeoplePage() {
  const { employees, query } = usePayrollEmployees()
  const home = useHomeCountry()
  const { money } = useFinanceFormats()
  const canEdit = useMay('payroll.edit')
  const [search, setSearch] = useState('')
  const [shown, setShown] = useState<Shown>('active')
  // Undefined means closed, 'new' an empty form, and a person the form for them. The person is
  // kept as they were when opened; a list that reloads meanwhile does not replace them.
  const [opened, setOpened] = useState<PayrollEmployee | 'new'>()
  // One command serves the shortcut, the toolbar button and the empty table, so its label and its
  // availability stay the same in all three.
  const add: Command = {
    id: 'employee.add',
    label: 'Add employee',
    icon: UserPlus,
    shortcut: 'n',
    available: canEdit,
    run: () => setOpened('new'),
  }
  useCommands([add])

  // A person has to pass all three tests. Under 'account', someone employed whose account is
  // entered fails the second, and someone who left fails the first even without an account. People
  // who left appear under 'all' alone. home is a dependency because hasAccount is asked with it.
  const rows = useMemo(
    () =>
      employees.filter(
        (person) =>
          (shown === 'all' || person.is_active) &&
          (shown !== 'account' || !hasAccount(person, home)) &&
          matchesSearch(search, [person.name, person.email, person.role, person.department]),
      ),
    [employees, shown, search, home],
  )
  // Kept between renders until home or money changes, so typing in the search field does not by
  // itself build new columns.
  const columns = useMemo<Column<PayrollEmployee>[]>(
    () => [
      {
        id: 'name',
        header: 'Name',
        sort: ({ name }) => name,
        cell: (person) => (
          <span className="flex items-center gap-2">
            <span className="truncate">{person.name}</span>
            {isOfHr(person) && <Badge tone="outline">HR</Badge>}
          </span>
        ),
      },
      { id: 'role', header: 'Role', sort: ({ role }) => role, cell: ({ role }) => role ?? '—' },
      {
        id: 'department',
        header: 'Department',
        sort: ({ department }) => department,
        cell: ({ department }) => department ?? '—',
      },
      {
        id: 'country',
        header: 'Taxed in',
        width: 160,
        // Sorts by country code while the cell shows the name, so the order can differ from that
        // of the names. The state plays no part in it.
        sort: (person) => countryOf(person, home),
        cell: (person) => {
          const country = countryOf(person, home)
          if (!country) return '—'
          // A state code counts for the US alone; one stored on someone taxed elsewhere is not
          // shown. With 'CA' the cell reads as the country's name followed by ", CA".
          const state = country === 'US' && person.state_code
          return `${payrollCountries[country].name}${state ? `, ${state}` : ''}`
        },
      },
      {
        id: 'salary',
        header: 'Pay',
        width: 150,
        align: 'right',
        // Compares the bare numbers, without regard to currency or pay frequency: an hourly rate
        // of 40 sorts below a salary of 3000.
        sort: ({ salary, hourly_rate }) => salary ?? hourly_rate,
        // A salary goes before an hourly rate when both are set. It is shown in its own currency
        // if it has one, otherwise in that of the country; an hourly rate takes the country's.
        // With no salary and a rate of 25, the cell shows 25 in that currency and "an hour".
        cell: (person) => {
          const country = countryOf(person, home)
          const currency = country && payrollCountries[country].currency
          if (person.salary) return money(person.salary, person.salary_currency ?? currency)
          return person.hourly_rate ? `${money(person.hourly_rate, currency)} an hour` : '—'
        },
      },
      {
        id: 'frequency',
        header: 'Paid',
        width: 130,
        hidden: true,
        cell: (person) => payFrequencies[frequencyOf(person)].label,
      },
      {
        id: 'account',
        header: 'Bank account',
        width: 145,
        // Missing accounts count as 0, so ascending order brings them to the top.
        sort: (person) => (hasAccount(person, home) ? 1 : 0),
        cell: (person) =>
          hasAccount(person, home) ? (
            <StatusBadge tone="success">Entered</StatusBadge>
          ) : (
            <StatusBadge tone="warning">Missing</StatusBadge>
          ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 100,
        hidden: true,
        // Ascending order puts employed people first.
        sort: ({ is_active }) => (is_active ? 0 : 1),
        cell: ({ is_active }) => (is_active ? 'Employed' : 'Left'),
      },
    ],
    [home, money],
  )
  // Counted over all employees, not over rows, so neither the search nor the chosen group changes
  // the number. The button that shows it leaves the search text in place, so the list it opens can
  // be shorter than the count.
  const missing = employees.filter((person) => person.is_active && !hasAccount(person, home)).length

  // The table gets undefined rows until the data is there, which keeps "not loaded yet" apart from
  // "empty". An empty table then has two meanings: with employees present, the filter hid them
  // all; without, there are none yet. The dialog is mounted anew for each opening, which its
  // initial state relies on.
  return (
    <>
      <Toolbar>
        <SearchField label="Search people" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Shown people"
          className="w-48"
          options={[...shownPeople]}
          value={shown}
          onValueChange={setShown}
        />
        {missing > 0 && shown !== 'account' && (
          <button
            type="button"
            className="min-h-6 text-muted-foreground text-xs hover:text-foreground hover:underline"
            onClick={() => setShown('account')}
          >
            {plural(missing, 'person', 'people')} without a bank account
          </button>
        )}
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Employees"
        columns={columns}
        rows={query.data && rows}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={canEdit ? setOpened : undefined}
        empty={
          employees.length > 0 ? (
            <EmptyState icon={SearchX} title="Nobody found" />
          ) : (
            <EmptyState
              icon={IdCard}
              title="No employees yet"
              description="Add everyone whom you pay. People in your HR records show here by themselves."
              command={add}
            />
          )
        }
      />
      {opened && (
        <EmployeeDialog
          employee={opened === 'new' ? undefined : opened}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  )
}
