import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { formErrors } from '#lib/fieldIssues.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { validateProjectMember } from '#lib/projects/validateProject.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import {
  type ProjectMember,
  useCompanyWorkspaceMembers,
  useProjectMembers,
} from './projectMembers.ts'
import type { FinanceProject } from './projects.ts'

interface MemberDialogProps {
  project: FinanceProject
  member?: ProjectMember
  onClose: () => void
}

export function MemberDialog({ project, member, onClose }: MemberDialogProps) {
  const { currency } = useFinanceFormats()
  const { members, addMember, updateMember } = useProjectMembers(project.id)
  const people = useCompanyWorkspaceMembers()
  const [userId, setUserId] = useState<string | null>(member?.user_id ?? null)
  const [rate, setRate] = useState(numberText(member?.hourly_rate))
  const [role, setRole] = useState(member?.role ?? '')
  const others = people.filter(({ userId: id }) => !members.some(({ user_id }) => user_id === id))
  const save = async () => {
    const terms = { hourly_rate: typedNumber(rate), role: role.trim() || null }
    const row = { ...terms, project_id: project.id, user_id: userId ?? '' }
    const issues = validateProjectMember(row)
    if (issues.length > 0) return formErrors(issues)
    if (member) await updateMember({ id: member.id, ...terms })
    else await addMember({ ...row, company_id: project.company_id })
  }
  return (
    <FormDialog
      title={member ? `${member.display_name || member.email}` : 'Add member'}
      submitLabel={member ? 'Save' : 'Add member'}
      size="sm"
      onSubmit={save}
      onClose={onClose}
    >
      {!member && (
        <Field label="Person" name="user_id">
          <Combobox
            value={userId}
            placeholder="Someone of the workspace"
            emptyText="Everyone is a member already"
            options={others.map((person) => ({
              value: person.userId,
              text: person.name,
              keywords: person.email,
              detail: person.email,
            }))}
            onValueChange={setUserId}
          />
        </Field>
      )}
      <Field label="Role" name="role" optional>
        <Input value={role} autoComplete="off" placeholder="Designer" onValueChange={setRole} />
      </Field>
      <Field
        label="Hourly rate"
        name="hourly_rate"
        optional
        help="Without one, the project's rate counts."
      >
        <NumericInput value={rate} currency={currency} prefix={currency} onChange={setRate} />
      </Field>
    </FormDialog>
  )
}
