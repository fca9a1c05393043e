/*
 * Asks for a contract's basic details: title, description, priority, department, owner and tags.
 * The step keeps no form state. Each field shows its value from data and sends a change back
 * through update, so what was typed is still there when the step is mounted again, as long as the
 * parent keeps the form.
 */
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { contractPriorities } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import type { ContractForm, UpdateForm } from './contractForm.ts'
import { StepHeading } from './StepHeading.tsx'

interface ContractDetailsStepProps {
  data: ContractForm
  /**
   * Called with a field's name and its new value, one field at a time.
   */
  update: UpdateForm
}

export function ContractDetailsStep({ data, update }: ContractDetailsStepProps) {
  // Guests are left out, so a guest can't be picked as owner: of three colleagues with one guest
  // among them, two are offered.
  const colleagues = useColleagues().filter(({ role }) => role !== 'guest')
  // The tags stay the plain text that was typed, and the review step splits them with readTags.
  // Splitting on each keystroke could swallow a comma just typed. The star marks the title as
  // required, but nothing is checked here, and the length limits on title and department only stop
  // further typing.
  return (
    <>
      <StepHeading
        title="Contract Details"
        hint="Provide the basic information for your contract."
      />
      <div className="grid grid-cols-2 gap-4 max-sm:*:col-span-2">
        <Field
          label={
            <>
              Title <span className="text-destructive">*</span>
            </>
          }
          name="title"
          className="col-span-2"
        >
          <Input
            value={data.title}
            maxLength={500}
            placeholder="e.g., NDA with Halden Ltd"
            onValueChange={(title) => update('title', title)}
          />
        </Field>
        <Field label="Description" className="col-span-2">
          <Textarea
            rows={3}
            value={data.description}
            placeholder="Brief description of the contract..."
            className="resize-none"
            onChange={({ target }) => update('description', target.value)}
          />
        </Field>
        <Field label="Priority">
          <Select
            value={data.priority}
            onValueChange={(priority) => update('priority', priority)}
            options={optionsOf(contractPriorities)}
          />
        </Field>
        <Field label="Department">
          <Input
            value={data.department}
            maxLength={200}
            placeholder="e.g., Legal, Sales"
            onValueChange={(department) => update('department', department)}
          />
        </Field>
        <Field label="Owner" help="Hears of its dates, and answers for it.">
          <Select
            value={data.owner_id}
            onValueChange={(owner) => update('owner_id', owner)}
            options={colleagues.map(({ userId, name }) => ({ value: userId, label: name }))}
          />
        </Field>
        <Field label="Tags (comma-separated)">
          <Input
            value={data.tags}
            placeholder="e.g., confidential, q1-2026"
            onValueChange={(tags) => update('tags', tags)}
          />
        </Field>
      </div>
    </>
  )
}
