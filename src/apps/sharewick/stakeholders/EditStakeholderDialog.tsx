import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useFields } from '../parts/useFields.ts'
import { type HolderIdentity, identityQuery } from '../records/identities.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, shareholderRecords } from '../records/shareholders.ts'
import { renameElsewhere } from './renameElsewhere.ts'
import { StakeholderFields, type StakeholderPage, showMistake } from './StakeholderFields.tsx'
import {
  fillKnownHolder,
  firstMistake,
  formOfHolder,
  holdingMistakes,
  readStakeholderForm,
} from './stakeholderForm.ts'

interface EditStakeholderDialogProps {
  holder: Shareholder
  onClose: () => void
}

/** Changes a holder. What identifies them is read first, or saving would clear it. */
export function EditStakeholderDialog({ holder, onClose }: EditStakeholderDialogProps) {
  const query = useQuery({ ...identityQuery(holder.id), refetchOnWindowFocus: false })
  if (query.data !== undefined) {
    return <EditForm holder={holder} identity={query.data} onClose={onClose} />
  }
  return (
    <Dialog open onOpenChange={onClose} title={`Edit ${holder.name}`}>
      <DialogBody className="min-h-96 pb-5">
        <QueryView query={query}>{() => null}</QueryView>
      </DialogBody>
    </Dialog>
  )
}

interface EditFormProps extends EditStakeholderDialogProps {
  identity: HolderIdentity | null
}

function EditForm({ holder, identity, onClose }: EditFormProps) {
  const { shareClasses } = useShareClasses(holder.company_id)
  const [opened] = useState(() => ({ holder, form: formOfHolder(holder, identity) }))
  const [form, set] = useFields(opened.form)
  const [page, setPage] = useState<StakeholderPage>('profile')

  const save = async () => {
    if (!form.name.trim()) {
      setPage('profile')
      return { name: 'Enter a name.' }
    }
    const mistakes = holdingMistakes(form)
    if (Object.values(mistakes).some(Boolean)) {
      showMistake(firstMistake(mistakes), setPage)
      return mistakes
    }
    const values = readStakeholderForm(form, opened)
    await shareholderRecords.save(opened.holder, { company_id: holder.company_id, ...values })
    await renameElsewhere(opened.holder, values)
  }

  return (
    <FormDialog title={`Edit ${holder.name}`} submitLabel="Save" onSubmit={save} onClose={onClose}>
      <StakeholderFields
        form={form}
        set={set}
        page={page}
        onPageChange={setPage}
        shareClasses={shareClasses}
        ownClass={holder.share_class_id ?? undefined}
        sharesHelp="Record a sale or buy-back in the ledger instead."
        fill={fillKnownHolder}
        tellFilled={(count) =>
          count === 0
            ? toast.warning('No new fields detected.')
            : toast.success(`Filled ${plural(count, 'field')} from the document.`)
        }
        nameField={
          <Field label="Name" name="name">
            <Input required value={form.name} onValueChange={(name) => set({ name })} />
          </Field>
        }
      />
    </FormDialog>
  )
}
