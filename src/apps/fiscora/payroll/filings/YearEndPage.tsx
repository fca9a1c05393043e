/*
 * Shows what each employee was paid in a country's tax year and makes year-end forms from those
 * sums. Country and year give the first and last day, the sums are queried for that span, and kept
 * forms are matched to the rows by employee id. Making forms stores the sums on screen with each
 * form. A download reads those stored sums and not the live ones, so a pay run paid later changes
 * the table but not a form already made.
 */
import { useQuery } from '@tanstack/react-query'
import { FileBadge, FileDown } from 'lucide-react'
import { useMemo, useState } from 'react'
import { savePaper } from '#core/papers/savePaper.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import {
  type PayrollCountryCode,
  payrollCountries,
  payrollCountryCodes,
} from '#lib/payroll/countries.ts'
import { taxYearDays, taxYearOf, taxYearText } from '#lib/payroll/taxTables.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { useHomeCountry } from '../people/employees.ts'
import { createYearEndForms, forms, type PaySums, paySums, yearEndForms } from './filings.ts'
import { yearPaper } from './yearPaper.ts'

const countries = payrollCountryCodes.map((value) => ({
  value,
  label: payrollCountries[value].name,
}))

/** A tax year's sums for everyone who was paid in it, and the forms that were made of them. */
export default function YearEndPage() {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const { money, day } = useFinanceFormats()
  const home = useHomeCountry()
  const canEdit = useMay('payroll.edit')
  // Undefined until somebody picks, so the default can follow the home country once that is known,
  // and US until then.
  const [chosen, setCountry] = useState<PayrollCountryCode>()
  const country = chosen ?? home ?? 'US'
  // Depends on the country, because tax years don't begin on the same day everywhere.
  const current = taxYearOf(country, localToday())
  // Holds a year only after it was picked, and that choice survives a change of country. With a
  // current tax year of 2026 and nothing picked, 2025 is shown, and the list offers 2026 back to
  // 2023.
  const [typedYear, setYear] = useState<string>()
  // In January one looks at the year that has just ended.
  const year = Number(typedYear ?? current - 1)
  const [from, to] = taxYearDays(country, year)
  const query = useQuery(paySums(companyId, country, from, to))
  // Within one year and name this list runs from the newest form to the oldest. The map below
  // keeps the last entry for a key, so the list is reversed first to let the newest form win;
  // changing the order in yearEndForms would change which form is downloaded.
  const kept = yearEndForms.useList(companyId).rows
  const currency = payrollCountries[country].currency

  /** The newest form of each person. */
  const made = useMemo(
    () =>
      new Map(
        kept
          .filter((form) => form.country === country && form.year === year)
          .toReversed()
          .map((form) => [form.employee_id, form]),
      ),
    [kept, country, year],
  )
  const rows = query.data
  // Available only with at least one row. Rows exist only after a query that needs a company,
  // which is what makes the two non-null assertions in run hold. Running it again adds further
  // forms beside the earlier ones.
  const generate: Command = {
    id: 'year-end.generate',
    label: rows?.length ? `Make ${plural(rows.length, 'form')}` : 'Make forms',
    icon: FileBadge,
    available: canEdit && Boolean(rows?.length),
    run: () => createYearEndForms(companyId!, country, year, rows!),
  }
  useCommands([generate])

  const columns = useMemo<Column<PaySums>[]>(() => {
    // Builds a money column from one reader function, which serves the sort, the cell and the
    // total, so the three can't drift apart. Income tax passes a reader that adds federal and
    // state tax; 900 and 150 sort and show as 1,050.
    const amount = (id: string, header: string, of: (row: PaySums) => number): Column<PaySums> => ({
      id,
      header,
      width: 118,
      align: 'right',
      sort: of,
      cell: (row) => money(of(row), currency),
      total: (all) => money(exactSum(all.map(of)), currency),
    })
    return [
      {
        id: 'name',
        header: 'Employee',
        sort: ({ employee_name }) => employee_name,
        cell: ({ employee_name }) => employee_name,
      },
      {
        id: 'payslips',
        header: 'Payslips',
        width: 85,
        align: 'right',
        cell: ({ payslips }) => payslips,
      },
      amount('gross', 'Gross pay', ({ gross_pay }) => gross_pay),
      amount('tax', 'Income tax', ({ federal_tax, state_tax }) =>
        exactSum([federal_tax, state_tax]),
      ),
      amount('net', 'Net pay', ({ net_pay }) => net_pay),
      {
        id: 'form',
        header: forms[country].yearEnd,
        width: 95,
        cell: ({ employee_id }) => {
          const form = made.get(employee_id)
          // The first ten characters of the timestamp are its date: "2026-01-14T09:30:00" gives
          // "2026-01-14". A dash means that no form was made yet.
          return form ? day(form.created_at.slice(0, 10)) : '—'
        },
      },
    ]
  }, [money, day, currency, country, made])
  // Somebody without a form for this country and year has nothing to download.
  const commandsOf = ({ employee_id }: PaySums): Command[] => {
    const form = made.get(employee_id)
    if (!form) return []
    // The payload is plain JSON, and the cast trusts it to have the shape that createYearEndForms
    // stored.
    const sums = readObject(form.payload) as unknown as PaySums
    const period = `${day(from)} – ${day(to)}`
    const paper = { company: company?.name ?? 'Company', period, money }
    return [
      {
        id: `year-end.download.${form.id}`,
        label: 'Download',
        icon: FileDown,
        // The form's name comes from the stored record, so it stays as it was when the form was
        // made. The period and the company's name are read at the time of download.
        run: () =>
          savePaper(yearPaper(sums, form.form_name, taxYearText(country, year), paper), 'pdf'),
      },
    ]
  }

  return (
    <>
      <Toolbar>
        <Select
          aria-label="Country"
          className="w-52"
          options={countries}
          value={country}
          onValueChange={setCountry}
        />
        <Select
          aria-label="Tax year"
          className="w-32"
          options={[0, 1, 2, 3].map((back) => ({
            value: String(current - back),
            label: taxYearText(country, current - back),
          }))}
          value={String(year)}
          onValueChange={setYear}
        />
        {canEdit && (
          <CommandButton command={generate} size="sm" variant="default" className="ml-auto" />
        )}
      </Toolbar>
      <DataTable
        label="Year-end sums"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ employee_id }) => employee_id}
        fill
        rowCommands={made.size > 0 ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={FileBadge}
            title="Nobody was paid in this tax year"
            description="The sums of all pay runs that were paid show here, for the year-end form of each employee."
          />
        }
      />
    </>
  )
}
