/*
 * Changes the status of several contracts at once or adds tags to them. Tags go straight to one
 * batch action. A status change can split the chosen contracts: those that become active without a
 * signature on record need a day and some proof, and take their own path, while the rest simply
 * get the new status.
 */
import { useRef, useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { contractStatuses } from '#lib/contracts/contracts.ts'
import { type Day, localToday } from '#lib/day.ts'
import { readTags } from '#lib/tagText.ts'
import { attachFile } from '../records/attachments.ts'
import { batchAddTags, batchChangeStatus, batchSignedElsewhere } from '../records/batchActions.ts'
import type { Contract } from '../records/contracts.ts'

/** The others follow from approvals, signatures and renewals. */
const byHand = ['draft', 'negotiation', 'active', 'expired', 'terminated', 'cancelled'] as const

/**
 * Both must hold: no execution date, and a status from before signing. An expired contract without
 * a date is therefore not counted and needs no proof.
 */
const isUnsigned = ({ status, execution_date }: Contract) =>
  !execution_date && ['draft', 'negotiation', 'pending_approval', 'approved'].includes(status)

interface BatchDialogProps {
  kind: 'status' | 'tags'
  chosen: readonly Contract[]
  onClose: () => void
}

export function BatchDialog({ kind, chosen, onClose }: BatchDialogProps) {
  // Holds the status or the raw text of the tags, depending on `kind`. Empty means that nothing is
  // chosen yet.
  const [value, setValue] = useState('')
  const [how, setHow] = useState('')
  const [day, setDay] = useState<Day | null>(localToday())
  const [scan, setScan] = useState<File>()
  // Remembers which file was attached and under which id. Files are compared by identity, so
  // picking another one attaches it anew. A ref is enough, as nothing on the screen depends on it.
  const attached = useRef<{ file: File; id: string }>(undefined)
  const isStatus = kind === 'status'
  const ids = chosen.map(({ id }) => id)
  // Filled only when the new status is `active`. Of a draft, a signed contract and an expired one,
  // just the draft lands here, and the fields for proof appear because of it.
  const unsigned = isStatus && value === 'active' ? chosen.filter(isUnsigned) : []
  // Set when a single contract is chosen and it is unsigned. With two chosen and one of them
  // unsigned it stays undefined, so no scan is asked for: a scan belongs to one contract.
  const [only] = chosen.length === 1 ? unsigned : []

  // What was signed is no draft any more.
  const isSigned = chosen.some(({ execution_date }) => execution_date)
  // One signed contract among the chosen takes `draft` and `negotiation` away for all of them,
  // since the same status goes to each.
  const possible = byHand.filter(
    (status) => !(isSigned && (status === 'draft' || status === 'negotiation')),
  )

  const changeStatus = async () => {
    if (unsigned.length > 0) {
      if (!day) return { day: 'Enter the day of the last signature.' }
      // Either is enough: a note of at least five characters, not counting spaces around it, or a
      // scan. "Bob  " counts as three and is turned down without a scan.
      if (how.trim().length < 5 && !scan) return { how: 'Say who signed, and where.' }
      // A second try doesn't add the scan again.
      if (only && scan && attached.current?.file !== scan) {
        const { id } = await attachFile({
          workspaceId: only.workspace_id,
          contractId: only.id,
          file: scan,
          kind: 'signed',
        })
        // Stored as soon as the upload is done and before the batch action, so the id is at hand
        // if that action fails and the form is sent again.
        attached.current = { file: scan, id }
      }
      // Without a scan, `scanId` is undefined and the note in `how` is the only proof.
      await batchSignedElsewhere(unsigned, { day, how, scanId: attached.current?.id })
    }
    // Comparing by reference works, because `unsigned` was filtered from the same `chosen` list.
    // Each contract therefore takes exactly one of the two paths.
    const others = chosen.filter((contract) => !unsigned.includes(contract))
    if (others.length > 0) await batchChangeStatus(others, value)
    return undefined
  }

  return (
    <FormDialog
      size="sm"
      title={isStatus ? 'Change status' : 'Add tags'}
      submitLabel={isStatus ? 'Change' : 'Add'}
      canSubmit={isStatus ? value !== '' : readTags(value).length > 0}
      onSubmit={async () => {
        if (isStatus) return changeStatus()
        await batchAddTags(ids, readTags(value))
        return undefined
      }}
      onClose={onClose}
    >
      {isStatus ? (
        <Field
          label="Status"
          help="Approvals, signatures and renewals set the others by themselves."
        >
          <Select
            value={value || null}
            onValueChange={setValue}
            options={possible.map((status) => ({
              value: status,
              label: contractStatuses[status].label,
            }))}
          />
        </Field>
      ) : (
        <Field label="Tags (comma-separated)">
          <Input value={value} onValueChange={setValue} />
        </Field>
      )}
      {unsigned.length > 0 && (
        <>
          <Field
            label="Who signed, and where"
            name="how"
            help="Nobody signed here. The log keeps this with your name."
          >
            <Input
              dir="auto"
              maxLength={1000}
              placeholder="Both directors, on paper in Hamburg"
              value={how}
              onValueChange={setHow}
            />
          </Field>
          <Field label="Signed on" name="day" className="w-44">
            <DatePicker value={day} max={localToday()} onValueChange={setDay} />
          </Field>
          {only && (
            <Field label="Scan" optional={how.trim().length >= 5}>
              <FileDrop
                accept=".pdf,image/*"
                title={scan?.name ?? 'The signed contract, as PDF or picture'}
                onFiles={([first]) => setScan(first)}
              />
            </Field>
          )}
        </>
      )}
    </FormDialog>
  )
}
