/*
 * Collects a name, a goal, a form and some of its versions, and stores them as a new A/B test. The
 * form id decides which versions are listed, and the ticked ones become the variants: the oldest
 * is the control and the traffic is split evenly. All input is local state until the dialog is
 * submitted, which takes at least two ticked versions.
 */
import { useState } from 'react'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { splitWhole } from '#lib/number.ts'
import { useForms } from '../records/forms.ts'
import { versions } from '../records/responses.ts'
import { tests } from './tests.ts'

/**
 * These texts are both what is shown and what is stored, so rewording one leaves tests that are
 * already saved with the old words. The first is preselected.
 */
const goals = ['Maximize submissions', 'Reduce bounce rate', 'Maximize completion rate']

/** Chooses the versions of a form that visitors are shared out among. */
export function NewTestDialog({
  workspaceId,
  onClose,
}: {
  workspaceId: string
  onClose: () => void
}) {
  const { forms } = useForms()
  const published = forms.filter(({ status }) => status === 'published')
  const [name, setName] = useState('')
  const [goal, setGoal] = useState(goals[0]!)
  // useState reads this on the first render only, so a form that is published or loaded later
  // isn't selected by itself. An empty string means that no form is chosen.
  const [formId, setFormId] = useState(published[0]?.id ?? '')
  const [chosen, setChosen] = useState<readonly string[]>([])
  // Kept as text while it is typed, and turned into a number on submit. Empty text or 0 then
  // becomes 200.
  const [sample, setSample] = useState('200')
  const { moment } = useNotation()
  const { rows } = versions.useList(formId || null)
  // A comparison takes two versions. With fewer, the notice below takes the place of the
  // checkboxes, so nothing can be ticked and the dialog can't be submitted.
  const isEnough = rows.length > 1

  return (
    <FormDialog
      size="sm"
      title="New test"
      submitLabel="Create"
      canSubmit={chosen.length > 1}
      onClose={onClose}
      onSubmit={async () => {
        // A name of spaces alone counts as empty. Returning here leaves before anything is stored,
        // and the key is the name given to the field below.
        if (!name.trim()) return { name: 'Give it a name.' }
        // The oldest is what the others are compared with.
        const picked = rows.filter(({ id }) => chosen.includes(id)).reverse()
        // Each picked version weighs the same, which asks for an even split of 100, such as 50 and
        // 50 for two. The shares follow the order of the picked versions, so the index below joins
        // each share to its version.
        const shares = splitWhole(
          100,
          picked.map(() => 1),
        )
        // Ids, names and the control all come from the position. With three versions, 0 is
        // “Control”, 1 is “Variant A” because 64 + 1 is the character code of A, and 2 is “Variant
        // B”. Changing the order above would therefore change which version is the control.
        await tests.add({
          workspace_id: workspaceId,
          form_id: formId,
          name: name.trim(),
          goal,
          min_sample_size: Number(sample) || 200,
          variants: picked.map(({ id, version_number }, i) => ({
            id: String(i),
            name: i === 0 ? 'Control' : `Variant ${String.fromCharCode(64 + i)}`,
            description: `Version ${version_number}`,
            version_id: id,
            trafficPercent: shares[i],
            isControl: i === 0,
          })) as never,
        })
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} placeholder="Shorter welcome" />
      </Field>
      <Field label="Form">
        <Select
          value={formId || null}
          placeholder="No form is published"
          onValueChange={(id) => {
            setFormId(id)
            // The ticks are ids of the previous form's versions. If they stayed, they would still
            // count towards the two that submitting needs, although the new list doesn't contain
            // them.
            setChosen([])
          }}
          options={published.map(({ id, title }) => ({ value: id, label: title }))}
        />
      </Field>
      <Field label="What it is about">
        <Select
          value={goal}
          onValueChange={setGoal}
          options={goals.map((value) => ({ value, label: value }))}
        />
      </Field>
      {isEnough ? (
        <FieldGroup label="Versions">
          <CheckboxList
            options={rows.slice(0, 12).map(({ id, version_number, created_at }) => ({
              value: id,
              label: `Version ${version_number}, ${moment(created_at)}`,
            }))}
            value={chosen}
            onValueChange={setChosen}
          />
        </FieldGroup>
      ) : (
        formId && (
          <Notice>
            This form has one version. Change it and publish it again: then there are two to
            compare.
          </Notice>
        )
      )}
      <Field label="Visitors needed" help="Before a result counts.">
        <NumericInput value={sample} onChange={setSample} />
      </Field>
    </FormDialog>
  )
}
