import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { plural } from '#lib/text.ts'
import { storeAgreementFile } from '../records/agreementFile.ts'
import { createAgreement, type NewAgreement } from '../records/createAgreement.ts'
import { documentRecords, personalPaper } from '../records/documents.ts'
import { type CheckedPdf, PdfDrop } from './PdfDrop.tsx'
import { SendSignersStep } from './SendSignersStep.tsx'
import { useSignerEntries, type WizardSigner } from './wizardSigners.ts'

interface NewAgreementDialogProps {
  /** With the new agreements, to place their fields. */
  onAdded: (ids: string[]) => void
  onClose: () => void
}

/** From a PDF, or several, to drafts with their signers. */
export function NewAgreementDialog({ onAdded, onClose }: NewAgreementDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const [files, setFiles] = useState<readonly CheckedPdf[]>([])
  const [title, setTitle] = useState<string>()
  const [isPersonal, setPersonal] = useState(false)
  const entries = useSignerEntries()
  const [only] = files.length === 1 ? files : []

  const add = async () => {
    const signers = entries.settle()
    if (!signers || !currentWorkspace) return
    const ids: string[] = []
    // Those that were made stay out of a second attempt.
    for (const file of files) {
      const agreement = {
        workspace_id: currentWorkspace.id,
        title: (only && title) || file.title,
        is_personal: isPersonal,
      }
      ids.push(await addDraft(agreement, file, signers))
      setFiles((left) => left.filter((each) => each !== file))
    }
    onAdded(ids)
  }

  return (
    <Dialog open onOpenChange={onClose} size="lg" title="New agreement">
      <Form onSubmit={add}>
        <DialogBody data-dirty={files.length > 0 ? '' : undefined}>
          <PdfDrop files={files} onChange={setFiles} multiple />
          {only && (
            <Field label="Title">
              <Input value={title ?? only.title} onValueChange={(next: string) => setTitle(next)} />
            </Field>
          )}
          {files.length > 0 && <SendSignersStep entries={entries} />}
          {files.length > 0 && (
            <Checkbox {...personalPaper} checked={isPersonal} onCheckedChange={setPersonal} />
          )}
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit" disabled={files.length === 0}>
            {files.length > 1
              ? `Place fields in ${plural(files.length, 'agreement')}`
              : 'Place fields'}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}

async function addDraft(
  about: Pick<NewAgreement, 'workspace_id' | 'title' | 'is_personal'>,
  { file, pageCount }: CheckedPdf,
  signers: readonly WizardSigner[],
): Promise<string> {
  const agreement = {
    ...about,
    status: 'draft',
    ...(await storeAgreementFile(about.workspace_id, file)),
    page_count: pageCount,
  }
  const { id } =
    signers.length > 0
      ? await createAgreement(
          agreement,
          signers.map(({ name, email, role, auth_method, order_position }) => {
            return { name, email, role, auth_method, order_position }
          }),
        )
      : await documentRecords.add(agreement)
  return id
}
