import { useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useFields } from '../parts/useFields.ts'
import { identityQuery } from '../records/identities.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, shareholderRecords, useShareholders } from '../records/shareholders.ts'
import { StakeholderCombobox } from './StakeholderCombobox.tsx'
import { StakeholderFields, type StakeholderPage, showMistake } from './StakeholderFields.tsx'
import {
  emptyStakeholderForm,
  fillNewHolder,
  firstMistake,
  formOfHolder,
  holdingMistakes,
  readStakeholderForm,
  type StakeholderForm,
} from './stakeholderForm.ts'

interface StakeholderDialogProps {
  companyId: string
  onClose: () => void
  onSaved?: (holder: Shareholder) => void
}

/** Adds a holder, or picks one who is listed and changes what is known of them. */
export function StakeholderDialog({ companyId, onClose, onSaved }: StakeholderDialogProps) {
  const { shareClasses } = useShareClasses(companyId)
  const { shareholders } = useShareholders(companyId)
  // With one class there is nothing to choose. Whoever holds no shares gets none.
  const [onlyClass, another] = shareClasses
  const [form, set] = useFields({
    ...emptyStakeholderForm,
    share_class_id: (!another && onlyClass?.id) || '',
  })
  const [picked, setPicked] = useState<{ holder: Shareholder; form: StakeholderForm }>()
  const [page, setPage] = useState<StakeholderPage>('profile')
  const [id] = useState(() => crypto.randomUUID())

  const pick = async (holder: Shareholder) => {
    try {
      const identity = await queryClient.fetchQuery(identityQuery(holder.id))
      const known = { ...formOfHolder(holder, identity), typeIsChosen: true }
      setPicked({ holder, form: known })
      set(known)
    } catch {
      toast.error(`What is known of ${holder.name} could not be read. Try again.`)
    }
  }

  const save = async () => {
    if (!form.name.trim()) {
      setPage('profile')
      return { name: 'Enter a name.' }
    }
    const mistakes = holdingMistakes(form)
    const hasShares = Number(form.shares) > 0
    const lacksClass =
      hasShares && !form.share_class_id ? 'Pick a share class for these shares.' : undefined
    const all = { share_class_id: lacksClass, ...mistakes }
    if (Object.values(all).some(Boolean)) {
      showMistake(lacksClass ?? firstMistake(mistakes), setPage)
      return all
    }
    const values = readStakeholderForm(form, picked)
    const row = { ...values, share_class_id: hasShares ? values.share_class_id : null }
    const saved = await shareholderRecords.save(picked?.holder, {
      company_id: companyId,
      ...row,
      ...(!picked && { id }),
    })
    onSaved?.(saved)
  }

  return (
    <FormDialog
      title={picked ? `Change ${picked.holder.name}` : 'Add stakeholder'}
      submitLabel={picked ? 'Save' : 'Add stakeholder'}
      onSubmit={save}
      onClose={onClose}
    >
      <StakeholderFields
        form={form}
        set={set}
        page={page}
        onPageChange={setPage}
        shareClasses={shareClasses}
        ownClass={picked?.holder.share_class_id ?? undefined}
        fill={fillNewHolder}
        tellFilled={(count, { doc_kind: kind = 'document', confidence = 'unknown' }) => {
          if (count === 0) toast.warning("Couldn't extract anything new — try a clearer image.")
          else {
            toast.success(
              `Filled ${plural(count, 'field')} from ${kind.replaceAll('_', ' ')} (confidence: ${confidence}).`,
            )
          }
        }}
        nameField={
          <Field label="Name" name="name">
            <StakeholderCombobox
              value={form.name}
              onChange={(name) => set({ name })}
              options={shareholders.filter(({ archived_at: archived }) => !archived)}
              selectedId={picked?.holder.id}
              onPickExisting={pick}
              onClearExisting={() => setPicked(undefined)}
            />
          </Field>
        }
      />
    </FormDialog>
  )
}
