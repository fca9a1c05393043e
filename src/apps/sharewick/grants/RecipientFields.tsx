import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { normalizeEmail } from '#lib/email.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type Employee, fullName, useCrewdenEmployees } from '../people/employees.ts'

export interface Recipient {
  recipientName: string
  recipientEmail: string
  /** Who of the staff it is, where that was chosen; else the address tells. */
  employeeId?: string
}

interface RecipientFieldsProps {
  value: Recipient
  onChange: (change: Partial<Recipient>) => void
}

const hasLeft = ({ employment_status: status }: Employee) =>
  status === 'terminated' || status === 'resigned'

/** Whom a new grant is for: somebody of the staff, with or without shares, or anybody else. */
export function RecipientFields({ value, onChange }: RecipientFieldsProps) {
  const { format } = useEquity()
  const { currentWorkspace } = useWorkspace()
  const { employees } = useCrewdenEmployees(currentWorkspace?.id)
  const { recipientName: name, recipientEmail: email, employeeId } = value
  const address = normalizeEmail(email)
  const employee = employees.find((one) =>
    employeeId ? one.id === employeeId : address && normalizeEmail(one.email) === address,
  )
  const lastDay = employee?.termination_date && format.formatDate(employee.termination_date)
  const whatFollows = !employee
    ? undefined
    : hasLeft(employee)
      ? `${fullName(employee)} left${lastDay ? ` on ${lastDay}` : ''}: nothing vests after that day.`
      : `${fullName(employee)} works here: vesting ends with the last day that HR enters.`

  return (
    <div className="grid grid-cols-2 gap-4">
      <Field label="Recipient" name="recipientName">
        <SuggestInput
          autoFocus
          isOftenNew
          value={name}
          onValueChange={(recipientName) => onChange({ recipientName, employeeId: undefined })}
          suggestions={employees
            .filter((one) => !hasLeft(one))
            .map((one) => ({
              id: one.id,
              text: fullName(one),
              keywords: one.email ?? '',
              detail: one.job_title,
            }))}
          onPick={(id) => {
            const picked = employees.find((one) => one.id === id)
            if (!picked) return
            const recipientEmail = picked.email ?? ''
            onChange({ recipientName: fullName(picked), recipientEmail, employeeId: id })
          }}
        />
      </Field>
      <Field label="E-mail" name="recipientEmail" optional help={whatFollows}>
        <Input
          type="email"
          value={email}
          onValueChange={(recipientEmail) => onChange({ recipientEmail, employeeId: undefined })}
        />
      </Field>
    </div>
  )
}
