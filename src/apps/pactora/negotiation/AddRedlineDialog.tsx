/*
 * Collects one proposed change, or a plain comment, for a negotiation round and hands it to the
 * caller as a new row. The inputs are controlled by a single state object. On submit, the texts
 * are checked first; a failed check returns a message under the field's name, otherwise the row is
 * completed with the ids from the props and passed to `onSubmit`.
 */
import { useState } from 'react'
import type { NewRow } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import { changeTypes } from './negotiation.ts'

/**
 * Both ids are written to the row as given; the dialog doesn't check that the round belongs to the
 * contract.
 */
interface AddRedlineDialogProps {
  contractId: string
  roundId: string
  onSubmit: (redline: NewRow<'pactora_redlines'>) => Promise<unknown>
  onClose: () => void
}

export function AddRedlineDialog({
  contractId,
  roundId,
  onSubmit,
  onClose,
}: AddRedlineDialogProps) {
  const [values, setValues] = useState({
    change_type: 'modification',
    party_side: 'ours',
    severity: 'medium',
    original_text: '',
    proposed_text: '',
    comment: '',
  })
  // Merges into the values of the current render. Two calls in one event would lose the first
  // change, so fields that change together belong in one call.
  const set = (change: Partial<typeof values>) => setValues({ ...values, ...change })
  // A comment needs no clause text, so both text fields are hidden. What was typed there stays in
  // the state and reappears when the type is switched back.
  const isComment = values.change_type === 'comment'
  const submit = async () => {
    const { original_text, proposed_text, comment, ...chosen } = values
    // One of the two texts is enough: an original alone, or a proposal alone, which is added at
    // the end. Joining before trimming means that blanks in both, such as '' and '  ', still count
    // as empty.
    if (!(isComment ? comment : original_text + proposed_text).trim()) {
      return isComment
        ? { comment: 'Write what you have to say.' }
        : { original_text: 'Say which words change, or which are added.' }
    }
    // Empty fields are stored as null, others as typed, without trimming. Awaiting lets a failed
    // save reject `submit`, too.
    await onSubmit({
      ...chosen,
      round_id: roundId,
      contract_id: contractId,
      original_text: original_text || null,
      proposed_text: proposed_text || null,
      comment: comment || null,
    })
    return undefined
  }
  return (
    <FormDialog title="Add Redline" onSubmit={submit} onClose={onClose}>
      <div className="col-span-2 grid grid-cols-3 gap-3 max-sm:grid-cols-1">
        <Field label="Type">
          <Select
            value={values.change_type}
            onValueChange={(change_type) => set({ change_type })}
            options={optionsOf(changeTypes)}
          />
        </Field>
        <Field label="Side">
          <Select
            value={values.party_side}
            onValueChange={(party_side) => set({ party_side })}
            options={[
              { value: 'ours', label: 'Our side' },
              { value: 'theirs', label: 'Their side' },
            ]}
          />
        </Field>
        <Field label="Severity">
          <Select
            value={values.severity}
            placeholder="Minor"
            onValueChange={(severity) => set({ severity })}
            options={[
              { value: 'critical', label: 'Critical' },
              { value: 'important', label: 'Important' },
              { value: 'minor', label: 'Minor' },
            ]}
          />
        </Field>
      </div>
      {!isComment && (
        <>
          <Field
            label="Original Text"
            name="original_text"
            className="col-span-2"
            help="As it stands in the contract. Without it, the new words are added at the end."
          >
            <Textarea
              className="font-mono"
              placeholder="The current clause text..."
              value={values.original_text}
              onChange={({ target }) => set({ original_text: target.value })}
            />
          </Field>
          <Field label="Proposed Text" name="proposed_text" className="col-span-2">
            <Textarea
              className="font-mono"
              placeholder="The proposed replacement..."
              value={values.proposed_text}
              onChange={({ target }) => set({ proposed_text: target.value })}
            />
          </Field>
        </>
      )}
      <Field label="Comment / Rationale" name="comment" className="col-span-2">
        <Textarea
          rows={2}
          placeholder="Why this change is proposed..."
          value={values.comment}
          onChange={({ target }) => set({ comment: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
