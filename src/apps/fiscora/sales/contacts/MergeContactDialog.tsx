import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { planContactMerge } from '#lib/trade/contacts.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import type { FinanceContact } from '../../trade/ContactPicker.tsx'
import { contacts } from '../../trade/choices.ts'
import { changeDocuments } from '../../trade/documents.ts'

const fields = { email: 'e-mail address', phone: 'phone number', company_name: 'company' }

interface MergeContactDialogProps {
  contact: FinanceContact
  onClose: () => void
  /** Gets the id of the contact that both are now. */
  onMerged?: (id: string) => void
}

/** Makes one of two records of the same customer or vendor. */
export function MergeContactDialog({ contact, onClose, onMerged }: MergeContactDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const { rows } = contacts.useList(companyId)
  const [targetId, setTargetId] = useState<string | null>(null)
  const others = rows.filter(
    (other) => !other.merged_into_id && planContactMerge(contact.id, other.id, [contact, other]).ok,
  )
  const target = others.find(({ id }) => id === targetId)
  const plan = target && planContactMerge(contact.id, target.id, rows)
  const kept = plan?.ok ? Object.keys(plan.keptFields).map((key) => fields[key as 'email']) : []

  const merge = async () => {
    if (!target) return { target: 'Choose whom this is the same as.' }
    await changeDocuments(
      () =>
        callDatabase('ledgra_merge_contacts', {
          p_source_id: contact.id,
          p_target_id: target.id,
        }),
      `${contact.name} merged into ${target.name}`,
    )
    onMerged?.(target.id)
    return {}
  }
  return (
    <FormDialog
      title={`Merge ${contact.name}`}
      description="For someone who is listed twice. This can't be taken back."
      submitLabel="Merge"
      size="sm"
      destructive
      onSubmit={merge}
      onClose={onClose}
    >
      <Field label="Is the same as" name="target">
        <Combobox
          value={targetId}
          placeholder="Select contact"
          emptyText="There is nobody to merge with."
          options={others.map(({ id, name, email, is_active }) => ({
            value: id,
            text: name,
            keywords: email ?? undefined,
            detail: is_active ? email : 'Archived',
          }))}
          onValueChange={setTargetId}
        />
      </Field>
      {target && plan?.ok && (
        <ul className="wrap-anywhere list-disc space-y-1 pl-4 text-muted-foreground">
          <li>
            All papers, payments and entries of {contact.name} become those of {target.name}. The
            balance is then {money(plan.combinedBalance)}.
          </li>
          {kept.length > 0 && (
            <li>
              {target.name} takes over the {kept.join(' and the ')}.
            </li>
          )}
          <li>
            {contact.name} is archived. Whoever reads its papers in the portal is invited anew.
          </li>
        </ul>
      )}
    </FormDialog>
  )
}
