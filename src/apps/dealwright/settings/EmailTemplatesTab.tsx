/*
 * Keeps the reusable e-mail templates, showing either the list or an editor in its place. While
 * the editor is open, the button to add, the empty state and the list are hidden, so one template
 * is edited at a time. Saving hands the typed texts to the shared entries hook and then returns to
 * the list. With no templates yet, the starters are offered, and choosing one saves a copy at once
 * without opening the editor.
 */
import { Check, Mail, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { type EmailTemplate, starterEmailTemplates } from '#lib/deals/mergeFields.ts'
import { EntryRow } from './EntryRow.tsx'
import { InsertVariableMenu } from './InsertVariableMenu.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'
import { useEntries } from './useEntries.ts'

/**
 * Start values of the editor for a new template. It has no id or date, since these are made at
 * saving.
 */
const blank = { name: '', subject: '', body: '' }

export default function EmailTemplatesTab() {
  const { entries, save, remove } = useEntries('emailTemplates')
  // Undefined shows the list, 'new' an empty editor, and a template the editor filled with it.
  const [edited, setEdited] = useState<EmailTemplate | 'new'>()
  // The stored template under edit, or undefined for a new one. It gives the editor its texts and
  // tells save which entry is meant.
  const opened = edited === 'new' ? undefined : edited
  const close = () => setEdited(undefined)
  return (
    <SettingsSection
      title="Email Templates"
      description="Create reusable email templates with variable placeholders like {deal.title}, {contact.name}"
      action={
        !edited && (
          <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
            <Plus aria-hidden />
            Add template
          </Button>
        )
      }
    >
      {entries.length === 0 && !edited && (
        <>
          <SettingsEmptyState
            icon={Mail}
            title="No templates created yet"
            description="Save time with pre-written emails you can personalize per deal"
          />
          <div className="flex flex-wrap items-center justify-center gap-2">
            <span className="text-muted-foreground text-xs">Begin with</span>
            {starterEmailTemplates.map((template) => (
              <Button
                key={template.id}
                variant="outline"
                size="sm"
                onClick={() => save(undefined, { ...template, id: crypto.randomUUID() })}
              >
                {template.name}
              </Button>
            ))}
          </div>
        </>
      )}
      {edited ? (
        <EmailTemplateEditor
          template={opened ?? blank}
          onCancel={close}
          onSave={async (typed) => {
            // An existing template keeps its id and creation time. For a new one the empty object
            // stands in, so both defaults apply. They also apply singly, so a stored template
            // without a creation time gets one when it is next saved.
            const { id = crypto.randomUUID(), createdAt = new Date().toISOString() } = opened ?? {}
            // Waits for the save before closing. If it rejects, close does not run and the editor
            // stays open with the typed text.
            await save(opened, { id, createdAt, ...typed })
            close()
          }}
        />
      ) : (
        <ul className="divide-y">
          {entries.map((template) => (
            <EntryRow
              key={template.id}
              name={template.name || 'Untitled'}
              detail={template.subject}
              onEdit={() => setEdited(template)}
              onDelete={() => remove(template)}
            />
          ))}
        </ul>
      )}
    </SettingsSection>
  )
}

interface EmailTemplateEditorProps {
  /**
   * Just the three texts, so that a blank and a stored template both fit. The identity stays with
   * the caller.
   */
  template: Pick<EmailTemplate, 'name' | 'subject' | 'body'>
  /**
   * Returns a promise so that the form's submit lasts until the save is done. What it resolves to
   * is dropped.
   */
  onSave: (typed: Pick<EmailTemplate, 'name' | 'subject' | 'body'>) => Promise<unknown>
  onCancel: () => void
}

/**
 * Edits a draft of its own and passes it on at submit, so cancelling leaves the template as it
 * was. Nothing is checked here: empty texts are passed on, and the list shows a template without a
 * name as "Untitled".
 */
export function EmailTemplateEditor({ template, onSave, onCancel }: EmailTemplateEditorProps) {
  const [name, setName] = useState(template.name)
  const [subject, setSubject] = useState(template.subject)
  // A variable picked from the menu is added at the end of the body, not at the cursor. That
  // update works from the latest state, so it builds on what has been typed so far.
  const [body, setBody] = useState(template.body)
  return (
    <Form onSubmit={async () => void (await onSave({ name, subject, body }))}>
      <Field label="Name">
        <Input autoFocus value={name} onValueChange={setName} />
      </Field>
      <Field label="Subject">
        <Input value={subject} onValueChange={setSubject} />
      </Field>
      <Field
        label="Body"
        aside={<InsertVariableMenu onInsert={(key) => setBody((before) => before + key)} />}
      >
        <Textarea
          className="min-h-48"
          value={body}
          onChange={({ target }) => setBody(target.value)}
        />
      </Field>
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit">
          <Check aria-hidden />
          Save
        </Button>
      </div>
    </Form>
  )
}
