import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { FormLine } from '#lib/ledger/journal.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { EntryLines, emptyLine, isBlank } from '../ledger/journal/EntryLines.tsx'
import { type JournalTemplate, useJournalTemplates } from './journalTemplates.ts'
import { toFormLines, toStoredLines } from './storedLines.ts'

interface TemplateDialogProps {
  /** What it starts with; with an id, the template that is edited. */
  template?: Partial<JournalTemplate>
  onClose: () => void
}

/** Lines to keep for later. Their amounts may still be open. */
export function TemplateDialog({ template, onClose }: TemplateDialogProps) {
  const { upsert } = useJournalTemplates()
  const { currency } = useFinanceFormats()
  const [name, setName] = useState(template?.name ?? '')
  const [description, setDescription] = useState(template?.description ?? '')
  const [lines, setLines] = useState<FormLine[]>(() => {
    const kept = toFormLines(template?.lines)
    return kept.length > 0 ? kept : [emptyLine(), emptyLine()]
  })
  const save = async () => {
    if (!name.trim()) return { name: 'Give the template a name.' }
    const filled = lines.filter((line) => !isBlank(line))
    await upsert({
      id: template?.id,
      name: name.trim(),
      description: description.trim() || null,
      lines: toStoredLines(filled),
    })
  }
  return (
    <FormDialog
      title={template?.id ? 'Edit template' : 'New template'}
      submitLabel="Save"
      size="lg"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Description of its entries" optional>
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <EntryLines
        lines={lines}
        setLines={setLines}
        currency={currency}
        className="col-span-2 min-h-fit"
      />
    </FormDialog>
  )
}
