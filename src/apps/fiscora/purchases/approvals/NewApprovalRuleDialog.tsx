import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { colleaguesOf } from '../../security/members.ts'
import type { useApprovals } from './approvals.ts'

interface NewApprovalRuleDialogProps {
  onCreate: ReturnType<typeof useApprovals>['createRule']
  onClose: () => void
}

export function NewApprovalRuleDialog({ onCreate, onClose }: NewApprovalRuleDialogProps) {
  const company = useActiveCompany()
  const { currency } = useFinanceFormats()
  const people = useQuery(colleaguesOf(company?.workspace_id)).data ?? []
  const [name, setName] = useState('')
  const [type, setType] = useState('purchase_order')
  const [least, setLeast] = useState('0')
  const [approvers, setApprovers] = useState<readonly string[]>([])
  const nameOf = (id: string) => people.find(({ userId }) => userId === id)?.name
  return (
    <FormDialog
      title="New Approval Rule"
      submitLabel="Create"
      size="sm"
      canSubmit={name.trim() !== '' && approvers.length > 0}
      onSubmit={async () =>
        void (await onCreate({
          name: name.trim(),
          document_type: type,
          min_amount: toNumber(least),
          approver_ids: [...approvers],
        }))
      }
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} placeholder="e.g. Above $1,000 needs CFO" onValueChange={setName} />
      </Field>
      <Field label="Document Type">
        <Select
          value={type}
          options={[
            { value: 'purchase_order', label: 'Purchase Order' },
            { value: 'bill', label: 'Bill' },
            { value: 'expense', label: 'Expense' },
            { value: 'reimbursement', label: 'Reimbursement' },
          ]}
          onValueChange={setType}
        />
      </Field>
      <Field label="Minimum Amount">
        <NumericInput value={least} currency={currency} prefix={currency} onChange={setLeast} />
      </Field>
      <Field label="Approvers" help="Sequential — first approver must approve before the next.">
        <Combobox
          value={null}
          placeholder="Add an approver"
          options={people
            .filter(({ userId }) => !approvers.includes(userId))
            .map(({ userId, name: text, email }) => ({ value: userId, text, keywords: email }))}
          onValueChange={(id) => setApprovers([...approvers, id])}
        />
      </Field>
      {approvers.length > 0 && (
        <ol className="divide-y rounded-md border">
          {approvers.map((id, index) => (
            <li key={id} className="flex h-9 items-center gap-2 pr-1 pl-3">
              <span className="text-muted-foreground tabular-nums">{index + 1}</span>
              <span className="min-w-0 flex-1 truncate">{nameOf(id)}</span>
              <IconButton
                icon={X}
                size="icon-sm"
                label={`Remove ${nameOf(id)}`}
                onClick={() => setApprovers(approvers.filter((each) => each !== id))}
              />
            </li>
          ))}
        </ol>
      )}
    </FormDialog>
  )
}
