import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { FinanceCompany } from '../frame/companies.ts'
import { useCompanies } from '../frame/useCompanies.ts'

interface DeleteCompanyDialogProps {
  company: FinanceCompany
  onClose: () => void
}

/** Nothing of the books is left afterwards, so the company's name has to be typed. */
export function DeleteCompanyDialog({ company, onClose }: DeleteCompanyDialogProps) {
  const { deleteCompany } = useCompanies()
  const [typed, setTyped] = useState('')
  return (
    <FormDialog
      size="sm"
      title={`Delete ${company.name}?`}
      description="Its accounts, entries, documents and history go with it, for everyone and for good."
      submitLabel="Delete company"
      destructive
      canSubmit={typed.trim() === company.name.trim()}
      onSubmit={() => deleteCompany.mutateAsync({ id: company.id, name: typed })}
      onClose={onClose}
    >
      <Field label={`Type “${company.name}” to delete it`}>
        <Input value={typed} onValueChange={setTyped} autoComplete="off" />
      </Field>
    </FormDialog>
  )
}
