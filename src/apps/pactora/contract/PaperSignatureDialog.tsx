/*
 * Records signatures that parties gave outside the app. Saving works in two stages: a scan picked
 * here is first attached to the contract as a `signed` file, then one database call enters the
 * ticked parties with the id of that attachment and the day. A signed scan that the contract
 * already has can serve instead of a new one.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { attachFile, attachments } from '../records/attachments.ts'
import type { Contract } from '../records/contracts.ts'
import type { ContractParty } from '../records/parties.ts'

interface PaperSignatureDialogProps {
  contract: Contract
  parties: readonly ContractParty[]
  /** Whose row was pressed. */
  chosen: string
  onClose: () => void
}

/** Enters signatures that were given on paper. The scan proves them, and the log says who entered them. */
export function PaperSignatureDialog({
  contract,
  parties,
  chosen,
  onClose,
}: PaperSignatureDialogProps) {
  const { rows } = attachments.useList(contract.id)
  // Undefined as long as no attachment of kind `signed` is in the list. Its file name also serves
  // as the title of the drop area until a new file is picked.
  const stored = rows.find(({ kind }) => kind === 'signed')
  const [file, setFile] = useState<File>()
  // The pressed party is ticked from the start. Unticking everybody leaves an empty list, and
  // `canSubmit` then blocks the form.
  const [signers, setSigners] = useState([chosen])
  const [day, setDay] = useState<Day | null>(localToday())
  const save = async () => {
    // One of the two must exist. This check is what lets `stored!` below hold: without a new file,
    // `stored` can't be undefined there. The keys `scan` and `day` match the names of the fields.
    if (!file && !stored) return { scan: 'Add the scan of the signed contract.' }
    if (!day) return { day: 'Enter the day of the signature.' }
    // A newly picked file wins over the stored scan. The upload is awaited, because the call below
    // needs the id of the attachment.
    const scan = file
      ? await attachFile({
          workspaceId: contract.workspace_id,
          contractId: contract.id,
          file,
          kind: 'signed',
        })
      : stored!
    await write({
      run: () =>
        callDatabase('pactora_sign_on_paper', {
          p_contract_id: contract.id,
          p_party_ids: signers,
          p_attachment_id: scan.id,
          p_day: day,
        }),
      changes: ['pactora_parties', 'pactora_contracts', 'scrivana_documents', 'history'],
      success: 'Signatures entered',
    })
  }
  return (
    <FormDialog
      size="sm"
      title="Signed on paper"
      description="For signatures that were not given in Inkseal."
      submitLabel="Enter signatures"
      canSubmit={signers.length > 0}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Who has signed">
        <CheckboxList
          options={parties
            .filter(({ signing_status }) => signing_status !== 'signed')
            .map(({ id, name }) => ({ value: id, label: name }))}
          value={signers}
          onValueChange={setSigners}
        />
      </Field>
      <Field label="On" name="day" className="w-44">
        <DatePicker value={day} max={localToday()} onValueChange={setDay} />
      </Field>
      <Field label="Scan" name="scan">
        <FileDrop
          accept=".pdf,image/*"
          title={file?.name ?? stored?.file_name ?? 'The signed contract, as PDF or picture'}
          onFiles={([first]) => setFile(first)}
        />
      </Field>
    </FormDialog>
  )
}
