/*
 * Manages reusable series of follow-up e-mails: a list with a summary of each, and a dialog that
 * edits one. The dialog works on its own draft of name and steps, leaves the editing and checking
 * of the steps to the shared step editor, and hands the whole series to the entries hook at
 * saving.
 */
import { MailPlus, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import type { MailSeries } from '#lib/deals/dealSettings.ts'
import { EntryRow } from './EntryRow.tsx'
import { MailSteps, mailStepsProblem, newMailStep } from './MailSteps.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'
import { useEntries } from './useEntries.ts'

export default function FollowUpSequencesTab() {
  const { entries, remove } = useEntries('followUpSequences')
  // Undefined keeps the dialog unmounted, so each opening starts from the stored series or from an
  // empty draft.
  const [edited, setEdited] = useState<MailSeries | 'new'>()
  return (
    <SettingsSection
      title="Follow-up Sequences"
      description="Create reusable multi-step follow-up plans to apply to any deal"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add sequence
        </Button>
      }
    >
      {entries.length === 0 && (
        <SettingsEmptyState
          icon={MailPlus}
          title="No sequences created yet"
          description="Build automated follow-up workflows for consistent outreach"
        />
      )}
      <ul className="divide-y">
        {entries.map((series) => (
          <EntryRow
            key={series.id}
            name={series.name}
            detail={`${counted(series.steps.length, 'e-mail')}: ${series.steps.map(({ subject }) => subject).join(' → ')}`}
            onEdit={() => setEdited(series)}
            onDelete={() => remove(series)}
            loss="Series that run already go on to their end."
          />
        ))}
      </ul>
      {edited && (
        <SequenceDialog
          series={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface SequenceDialogProps {
  /**
   * Undefined means a new series, which gets its id at saving.
   */
  series: MailSeries | undefined
  onClose: () => void
}

function SequenceDialog({ series, onClose }: SequenceDialogProps) {
  const { save } = useEntries('followUpSequences')
  const [name, setName] = useState(series?.name ?? '')
  // A new series starts with one empty e-mail without delay, so there is something to fill in.
  // Edits replace this list and leave the stored steps alone until saving.
  const [steps, setSteps] = useState(series?.steps ?? [newMailStep()])
  return (
    <FormDialog
      size="lg"
      title={series ? 'Edit sequence' : 'New sequence'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Returned under the key "name", which matches the name prop of the field below.
        if (!name.trim()) return { name: 'What is it called?' }
        // The steps have no field of that kind, so their problem is thrown as an error. Either way
        // the save below is not reached.
        const problem = mailStepsProblem(steps)
        if (problem) throw new Error(problem)
        // The known id is kept, so an edit stays the same series. The steps go in as a whole, in
        // the order shown.
        await save(series, { id: series?.id ?? crypto.randomUUID(), name: name.trim(), steps })
      }}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input value={name} onValueChange={setName} />
      </Field>
      <MailSteps steps={steps} onChange={setSteps} />
    </FormDialog>
  )
}
