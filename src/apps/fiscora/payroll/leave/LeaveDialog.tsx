import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText } from '#lib/number.ts'
import { lastDayOf, leaveAround, readTypedDays, type TypedDays } from '#lib/payroll/leave.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { usePayrollEmployees } from '../people/employees.ts'
import { DaysAwayFields } from './DaysAwayFields.tsx'
import { leaveTypes, saveLeave, useLeave } from './leave.ts'

interface LeaveDialogProps {
  leave?: Row<'ledgra_leave_records'>
  onClose: () => void
}

export function LeaveDialog({ leave, onClose }: LeaveDialogProps) {
  const { companyId } = useCompanyContext()
  const { employees } = usePayrollEmployees()
  const types = leaveTypes.useList(companyId).rows
  const { records } = useLeave()
  const { day } = useFinanceFormats()
  const confirm = useConfirm()
  const [who, setWho] = useState(leave?.employee_id ?? null)
  const [type, setType] = useState(leave?.leave_type_id ?? '')
  const [typed, setTyped] = useState<TypedDays>({
    start: leave?.start_date ?? null,
    end: leave?.end_date ?? null,
    days: numberText(leave?.days),
  })
  const [unpaid, setUnpaid] = useState(leave?.unpaid ?? false)
  const [notes, setNotes] = useState(leave?.notes ?? '')
  // Whoever has left still has their last pay before them, which days without pay make smaller.
  const people = [
    ...employees.filter(({ is_active }) => is_active),
    ...employees.filter((one) => !one.is_active && (lastDayOf(one) || one.id === who)),
  ].map(({ id, name, department, is_active }) => ({
    value: id,
    text: name,
    detail: is_active ? department : 'Left',
  }))

  const save = async () => {
    const read = readTypedDays(typed)
    if (!who || 'mistakes' in read) {
      return {
        who: who ? undefined : 'Choose who is away.',
        ...('mistakes' in read && read.mistakes),
      }
    }
    const { start, end, days } = read
    const own = {
      employee_id: who,
      leave_type_id: type || null,
      start_date: start,
      end_date: end,
      days,
      unpaid,
      notes: notes.trim() || null,
    }
    // Whoever falls ill on holiday takes those days another time.
    const others = records.filter(
      (other) =>
        other.id !== leave?.id &&
        other.employee_id === who &&
        other.leave_type_id !== own.leave_type_id &&
        other.start_date <= end &&
        other.end_date >= start &&
        // Two halves of one day may each be a leave.
        !(other.start_date === other.end_date && start === end && other.days + days <= 1),
    )
    const [first] = others
    if (first) {
      const name = types.find(({ id }) => id === first.leave_type_id)?.name ?? 'Leave'
      const agreed = await confirm({
        title: `${name} from ${day(first.start_date)} to ${day(first.end_date)} has some of these days`,
        description: 'A day belongs to one leave. These days are taken off the other.',
        confirmLabel: 'Take them off',
        destructive: false,
      })
      if (!agreed) return { start: 'These days are recorded already.' }
    }
    await saveLeave(companyId!, [
      ...others.flatMap(({ id, ...other }) => {
        const { leave_type_id, unpaid, notes } = other
        const [kept, ...rest] = leaveAround(other, own)
        const shorter = kept
          ? { id, start_date: kept.start_date, end_date: kept.end_date, days: kept.days }
          : { id, days: 0 }
        return [
          shorter,
          ...rest.map(({ start_date, end_date, days }) => ({
            ...{ employee_id: who, leave_type_id, unpaid, notes, start_date, end_date, days },
          })),
        ]
      }),
      { ...(leave && { id: leave.id }), ...own },
    ])
  }

  return (
    <FormDialog
      title={leave ? 'Edit leave' : 'Record leave'}
      submitLabel={leave ? 'Save' : 'Record leave'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Employee" name="who">
        <Combobox options={people} value={who} onValueChange={setWho} />
      </Field>
      <Field label="Type">
        <Select
          options={[
            { value: '', label: 'Other' },
            ...types.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={type}
          onValueChange={(id) => {
            setType(id)
            const chosen = types.find((each) => each.id === id)
            if (chosen) setUnpaid(!chosen.is_paid)
          }}
        />
      </Field>
      <DaysAwayFields value={typed} onChange={setTyped} />
      <Field label="Note" optional>
        <Input value={notes} onValueChange={setNotes} />
      </Field>
      <Checkbox
        label="Without pay"
        description="The days are taken off the pay run of their month."
        checked={unpaid}
        onCheckedChange={setUnpaid}
        className="col-span-2"
      />
    </FormDialog>
  )
}
