/*
 * Compares the leave that each active employee has taken in a year with what they are entitled to,
 * one column for each leave type. Leave records are summed and the employees' own entitlements
 * indexed under the same key, employee id and type id, which the cells then look up. Pressing a
 * row opens a dialog for that person and year, where own entitlements are entered. Those override
 * the yearly days of the leave type; without one, the type's figure applies.
 */
import { CalendarHeart } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { numberText, roundTo, typedNumber } from '#lib/number.ts'
import { daysWithin } from '#lib/payroll/leave.ts'
import type { PayrollEmployee } from '#lib/payroll/people.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { usePayrollEmployees } from '../people/employees.ts'
import { leaveBalances, leaveTypes, useLeave } from './leave.ts'

const thisYear = Number(localToday().slice(0, 4))
/**
 * Text and not numbers, since the chosen year is held as a string, cut into dates and compared as
 * one.
 */
const years = [thisYear - 1, thisYear, thisYear + 1].map(String)

/** How many days everyone has taken and has left, by type. */
export default function LeaveDays() {
  const { companyId } = useCompanyContext()
  const { open } = useFrame()
  const { employees, query } = usePayrollEmployees()
  const types = leaveTypes.useList(companyId)
  const { records, query: leave } = useLeave()
  const balances = leaveBalances.useList(companyId)
  const canEdit = useMay('payroll.edit')
  const [year, setYear] = useState(String(thisYear))
  const [opened, setOpened] = useState<PayrollEmployee>()
  // The table waits for all three: with leave or balances still loading, it would show wrong
  // counts and not merely fewer.
  const sources = [query, leave, balances.query]

  // Each record is counted only between 1 January and 31 December of the chosen year, so leave
  // over New Year is split between two years. Records of 2.5 and 1 days of one type add up to 3.5;
  // rounding at each step keeps fractions from drifting.
  const taken = useMemo(() => {
    const byPerson = new Map<string, number>()
    for (const record of records) {
      const days = daysWithin(record, `${year}-01-01`, `${year}-12-31`)
      const key = `${record.employee_id} ${record.leave_type_id}`
      byPerson.set(key, roundTo((byPerson.get(key) ?? 0) + days, 2))
    }
    return byPerson
  }, [records, year])
  // Keyed like the days taken, so one key finds both. The stored year is a number and has to
  // become text before it is compared.
  const own = useMemo(
    () =>
      new Map(
        balances.rows
          .filter((balance) => String(balance.year) === year)
          .map((balance) => [`${balance.employee_id} ${balance.leave_type_id}`, balance]),
      ),
    [balances.rows, year],
  )
  const columns = useMemo<Column<PayrollEmployee>[]>(
    () => [
      { id: 'name', header: 'Employee', sort: ({ name }) => name, cell: ({ name }) => name },
      ...types.rows.map(
        (type): Column<PayrollEmployee> => ({
          id: type.id,
          header: type.name,
          align: 'right',
          width: 150,
          // Sorts by days taken, not by days left; somebody with no leave counts as 0.
          sort: ({ id }) => taken.get(`${id} ${type.id}`) ?? 0,
          cell: ({ id, details_id }) => {
            const days = taken.get(`${id} ${type.id}`) ?? 0
            // What was entered before HR knew them stands under the id that they had here.
            const balance = own.get(`${id} ${type.id}`) ?? own.get(`${details_id} ${type.id}`)
            // Own days win over the type's, and an own 0 counts too, since only null or undefined
            // falls through. With 21 days by type and 26 of one's own, 18 taken reads "18 of 26";
            // 27 taken would turn red.
            const entitled = balance?.entitled_days ?? type.days_per_year
            // Without a limit from either side there is nothing to compare with, so the bare count
            // is shown, or a dash for 0.
            if (entitled === null) return days || '—'
            return (
              <span className={days > entitled ? 'text-destructive' : undefined}>
                {days} <span className="text-muted-foreground">of {entitled}</span>
              </span>
            )
          },
        }),
      ),
    ],
    [types.rows, taken, own],
  )

  return (
    <>
      <Toolbar>
        <Select
          aria-label="Year"
          className="w-28"
          options={years.map((value) => ({ value, label: value }))}
          value={year}
          onValueChange={setYear}
        />
        <p className="text-muted-foreground">Days taken, of those that people have.</p>
      </Toolbar>
      {types.query.data?.length === 0 ? (
        <EmptyState
          icon={CalendarHeart}
          title="No leave types yet"
          description="Say what people can be away for, and how many days a year."
          actionLabel="Leave types"
          onAction={() => open('employees/leave-types')}
        />
      ) : (
        <DataTable
          key={types.rows.length}
          label="Leave days"
          columns={columns}
          rows={
            sources.every(({ data }) => data !== undefined)
              ? employees.filter(({ is_active }) => is_active)
              : undefined
          }
          query={{
            error: sources.find(({ error }) => error)?.error ?? null,
            // Repeats all three reads, whichever of them failed.
            refetch: () => Promise.all(sources.map((source) => source.refetch())),
          }}
          rowId={({ id }) => id}
          fill
          onOpen={canEdit ? setOpened : undefined}
          empty={<EmptyState icon={CalendarHeart} title="No employees yet" />}
        />
      )}
      {opened && (
        <EntitlementDialog
          person={opened}
          year={Number(year)}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  )
}

interface EntitlementDialogProps {
  person: PayrollEmployee
  year: number
  onClose: () => void
}

/** Someone's own days in a year, such as those carried over from the last one. */
function EntitlementDialog({ person, year, onClose }: EntitlementDialogProps) {
  const { companyId } = useCompanyContext()
  const types = leaveTypes.useList(companyId).rows
  // Looks under both ids of the person, as the table does, so that entries from before HR knew
  // them can be seen and changed here.
  const stored = leaveBalances
    .useList(companyId)
    .rows.filter(
      ({ employee_id, year: its }) =>
        its === year && (employee_id === person.id || employee_id === person.details_id),
    )
  // Holds only the fields that were touched, by leave type. Untouched ones show the stored figure
  // and aren't written on save.
  const [typed, setTyped] = useState<Record<string, string>>({})
  const ownOf = (typeId: string) => stored.find(({ leave_type_id }) => leave_type_id === typeId)

  // Writes one type after another, so if one fails, those before it stay saved and the rest aren't
  // tried.
  const save = async () => {
    for (const [leave_type_id, text] of Object.entries(typed)) {
      const old = ownOf(leave_type_id)
      const entitled_days = typedNumber(text)
      // A cleared field means following the leave type again, so the own record is removed, if
      // there was one. A typed 0 is a real entitlement and is saved.
      if (entitled_days === null) {
        if (old) await leaveBalances.remove(old.id)
      } else {
        // Always writes the present id, so an entry found under the earlier one moves to it when
        // it is saved.
        await leaveBalances.save(old, {
          company_id: companyId!,
          employee_id: person.id,
          leave_type_id,
          year,
          entitled_days,
        })
      }
    }
  }
  return (
    <FormDialog
      title={`${person.name}, ${year}`}
      description="Empty fields follow the leave type."
      size="sm"
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      {types.map(({ id, name, days_per_year }) => (
        <Field key={id} label={`Days of ${name}`}>
          <NumericInput
            step="0.5"
            value={typed[id] ?? numberText(ownOf(id)?.entitled_days)}
            placeholder={numberText(days_per_year)}
            onChange={(text) => setTyped((now) => ({ ...now, [id]: text }))}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
