import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Form } from '#core/ui/Form.tsx'
import { grantRecords, type OptionGrant } from '../records/grants.ts'
import { GrantFields } from './GrantFields.tsx'
import { changedGrantRow, draftOf, draftProblems } from './grantDraft.ts'

export function GrantEditDialog({ grant, onClose }: { grant: OptionGrant; onClose: () => void }) {
  const [draft, setDraft] = useState(() => draftOf(grant))

  const save = async () => {
    const problems = draftProblems(draft, grant)
    if (Object.keys(problems).length > 0) return problems
    await grantRecords.update({ id: grant.id, ...changedGrantRow(draft, grant) })
    onClose()
  }

  return (
    <Dialog
      open
      size="lg"
      onOpenChange={(open) => !open && onClose()}
      title={`Edit the grant of ${grant.recipient_name}`}
    >
      <Form onSubmit={save}>
        <DialogBody>
          <GrantFields
            draft={draft}
            onChange={(change) => setDraft((before) => ({ ...before, ...change }))}
          />
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit">Save</Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
