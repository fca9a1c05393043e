/*
 * Offers HR a button that makes a letter for one person out of an active template. The templates
 * are read first, since the command is available only once there is at least one. Running it opens
 * a dialog for template and recipient, and submitting passes both ids to a database function,
 * which does the writing. For everybody else the component renders nothing and its query stays
 * off.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { askForName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { peopleOptions } from '../people/peopleOptions.ts'
import { useCrew } from '../records/useCrew.ts'

/**
 * The workspace is part of the key, so the templates of one workspace are not served from the
 * cache of another. Without a workspace the key holds null and the query is not enabled.
 */
const templatesOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['crewden-active-templates', workspaceId ?? null],
    tables: ['crewden_document_templates'],
    enabled: Boolean(workspaceId),
    // `enabled` keeps this from running without a workspace, which is what the `!` below relies
    // on.
    read: async () => {
      const templates = supabase.from('crewden_document_templates').select('id, name')
      const active = templates.match({ workspace_id: workspaceId!, is_active: true })
      // Ordering by id after the name gives templates of the same name a fixed order between two
      // reads.
      return dataOf(await active.order('name').order('id')) ?? []
    },
  })

/** Writes a letter from a template: what is known of the person takes the place of the words in braces. */
export function WriteLetter() {
  const { workspaceId, choices, me } = useCrew()
  const { currentWorkspace } = useWorkspace()
  // Passing undefined for whoever is not HR switches the query off. The empty list stands in while
  // it loads, so the command is unavailable until then.
  const templates = useQuery(templatesOf(me.is_hr ? workspaceId : undefined)).data ?? []
  const [isOpen, setOpen] = useState(false)
  // Both choices live here and not in the dialog, so they outlast its closing: opened again, it
  // still shows the template and person picked last.
  const [template, setTemplate] = useState<string>()
  const [person, setPerson] = useState<string>()
  const command: Command = {
    id: 'letter.write',
    label: 'Write from a template',
    icon: FileText,
    available: me.is_hr && templates.length > 0,
    // The dialog opens only if `askForName` resolves to true, so the workspace's name is dealt
    // with before a letter is written.
    run: async () => setOpen(await askForName(currentWorkspace)),
  }
  useCommands([command])
  // This return has to stay below all hooks, as React needs them called in the same order at every
  // render, also when `is_hr` changes.
  if (!me.is_hr) return null
  return (
    <>
      <CommandButton command={command} />
      {isOpen && (
        <FormDialog
          title="Write from a template"
          submitLabel="Write letter"
          size="sm"
          onClose={() => setOpen(false)}
          onSubmit={async () => {
            // The `!` on both ids rests on the two fields being `required`: the form must not be
            // submitted while one is still undefined.
            await write({
              run: () =>
                callDatabase('crewden_write_letter', {
                  p_template_id: template!,
                  p_employee_id: person!,
                }),
              changes: ['crewden_letters', 'crewden_document_templates'],
              success: 'Letter created',
            })
          }}
        >
          <Field label="Template">
            <Select
              required
              value={template ?? null}
              onValueChange={setTemplate}
              options={templates.map(({ id, name }) => ({ value: id, label: name }))}
            />
          </Field>
          <Field label="To">
            <Combobox
              required
              options={peopleOptions(choices)}
              most={100}
              value={person ?? null}
              onValueChange={setPerson}
            />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
