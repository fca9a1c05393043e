/*
 * Lets a question choose a rubric, and passes on a copy of its name and criteria instead of a
 * reference.
 */
import type { Json } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { heldRubric, readRubric, useRubrics } from './rubrics.ts'

interface RubricPickerProps {
  value: Json | undefined
  onChange: (rubric: Json) => void
}

/** By what a written answer is judged. */
export function RubricPicker({ value, onChange }: RubricPickerProps) {
  const rubrics = useRubrics(useExamora().workspaceId)
  // The held copy has no id, so its name is what ties it to an option.
  const held = readRubric(value)
  return (
    <Field label="Rubric" optional help="Its criteria stand beside each answer while it is graded.">
      <Select
        value={held?.name ?? ''}
        onValueChange={(name) => {
          // "None" has the empty value; when no rubric matches the chosen name, the question gets
          // null.
          const rubric = rubrics.find((each) => each.name === name)
          onChange(rubric ? heldRubric(rubric) : null)
        }}
        options={[
          { value: '', label: 'None' },
          ...rubrics.map(({ name }) => ({ value: name, label: name })),
        ]}
      />
    </Field>
  )
}
