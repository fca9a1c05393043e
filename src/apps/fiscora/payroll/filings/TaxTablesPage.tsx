/*
 * Lists the company's own tax tables ahead of the built-in ones and opens the dialog on the one
 * that is pressed. Both sorts share one row shape, in which an id marks a table as the company's
 * own and so decides the badge, the delete command and whether saving makes a copy. A pressed row
 * or the blank table of the add command goes into one piece of state; the dialog is mounted while
 * that is set and starts afresh each time.
 */
import { BadgePercent, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { stateRatesSource } from '#lib/payroll/stateRates.ts'
import {
  bracketsOf,
  builtInTables,
  type PayrollTaxTable,
  type TaxKind,
  taxYearOf,
  taxYearText,
} from '#lib/payroll/taxTables.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { taxTables } from '../runs/payRuns.ts'
import { TaxTableDialog, taxKinds } from './TaxTableDialog.tsx'

/**
 * A built-in table has no id. The text in covers goes into the dialog's description.
 */
interface ListedTable extends PayrollTaxTable {
  id?: string
  source?: string | null
  covers?: string
}

const thisYear = Number(localToday().slice(0, 4))
/**
 * The single bracket at 0 gives the dialog a row to type into.
 */
const newTable: ListedTable = {
  country: 'US',
  kind: 'state_income',
  year: thisYear,
  brackets: [{ above: 0, rate: 0 }],
}
/**
 * One row that stands for the rates of all states. The rates column recognises it by object
 * identity, so it has to enter the list as this very object; a copy would show the placeholder
 * bracket inherited from newTable.
 */
const stateTable: ListedTable = {
  ...newTable,
  year: 2026,
  source: stateRatesSource,
  covers: 'One rate for each state: its flat rate, or what it asks on pay of about 100,000 a year.',
}

/** "10% above 16,100, 12% above 28,500". */
const ratesOf = (table: ListedTable) =>
  typeof table.flat_rate === 'number'
    ? `${roundTo(table.flat_rate * 100, 4)}%`
    : bracketsOf(table)
        .map(({ above, rate }) => {
          // A bracket from 0 shows its rate alone, so 0.1 from 0 reads "10%". Amounts are rounded
          // to whole units for display only.
          const from = above > 0 ? ` above ${writeFigure(Math.round(above))}` : ''
          return `${roundTo(rate * 100, 2)}%${from}`
        })
        .join(', ')

/** The company's own tables, and the built-in ones with where their figures come from. */
export default function TaxTablesPage() {
  const { companyId } = useCompanyContext()
  const { query } = taxTables.useList(companyId)
  const confirm = useConfirm()
  const canEdit = useMay('payroll.edit')
  const [opened, setOpened] = useState<ListedTable>()
  const add: Command = {
    id: 'tax-table.add',
    label: 'Add tax table',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    // Without an id this opens as a new table, with income tax chosen in place of the template's
    // state income tax.
    run: () => setOpened({ ...newTable, kind: 'federal_income' }),
  }
  useCommands([add])
  // Stays undefined until the company's tables have loaded, so the built-in ones don't appear
  // alone first.
  const rows = useMemo<ListedTable[] | undefined>(
    () => query.data && [...query.data, ...builtInTables, stateTable],
    [query.data],
  )
  const columns = useMemo<Column<ListedTable>[]>(
    () => [
      {
        id: 'tax',
        header: 'Tax',
        width: 135,
        // The filter drops a missing state code, which would otherwise leave a trailing comma.
        cell: ({ kind, state_code }) =>
          [taxKinds[kind as TaxKind], state_code].filter(Boolean).join(', '),
      },
      {
        id: 'country',
        header: 'Country',
        width: 130,
        // A country code that isn't recognised is shown under the US name.
        cell: ({ country }) => payrollCountries[findPayrollCountry(country) ?? 'US'].name,
      },
      {
        id: 'year',
        header: 'Tax year',
        width: 85,
        cell: ({ country, year }) => taxYearText(country, year),
      },
      {
        id: 'rates',
        header: 'Rates on a year’s pay',
        cell: (table) => (table === stateTable ? 'One rate for each state' : ratesOf(table)),
      },
      { id: 'source', header: 'Source', width: 110, cell: ({ source }) => source ?? '—' },
      {
        id: 'whose',
        header: 'Kept by',
        width: 95,
        cell: ({ id }) =>
          id ? <StatusBadge tone="primary">You</StatusBadge> : <StatusBadge>Built in</StatusBadge>,
      },
    ],
    [],
  )
  /** A copy is for the year that has begun since, with figures from elsewhere. */
  const open = (table: ListedTable) => {
    // If the country's tax year is now 2026, a built-in table for 2025 opens as 2026 with its old
    // rates as a starting point and no source. The company's own tables keep their year however
    // old they are, since opening one edits that record.
    const year = taxYearOf(table.country, localToday())
    const isOld = table.id === undefined && table.year < year
    setOpened(isOld ? { ...table, year, source: null } : table)
  }
  // Built-in rows get an empty list, as there is no record to delete.
  const commandsOf = ({ id }: ListedTable): Command[] =>
    id
      ? [
          {
            id: `tax-table.remove.${id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: async () => {
              const agreed = await confirm({
                title: 'Delete this tax table?',
                confirmLabel: 'Delete',
              })
              if (agreed) await taxTables.remove(id)
            },
          },
        ]
      : []

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Press a built-in table to begin your own from it. The Emirates don’t tax pay.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Tax tables"
        columns={columns}
        rows={rows}
        query={query}
        rowId={idOf}
        fill
        onOpen={canEdit ? open : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={<EmptyState icon={BadgePercent} title="No tax tables" />}
      />
      {opened && <TaxTableDialog table={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}

/**
 * The id of a stored table keeps it apart from the built-in one it was copied from. Built-in rows
 * need a distinct mix of country, kind and year, such as "US state_income 2026". Being a const
 * below the component is fine, because it is read only at render.
 */
const idOf = ({ id, country, kind, year }: ListedTable) => id ?? `${country} ${kind} ${year}`
