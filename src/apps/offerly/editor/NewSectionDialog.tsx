/*
 * Asks for a title and a text to begin with, and adds a section to the given page. The workspace's
 * own templates and the ready-made ones are narrowed to this page and merged into one map, which
 * the placeholder and the submit both read. `onAdded` gets the new id only after the section has
 * been stored.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type Options, Select } from '#core/ui/Select.tsx'
import type { PageKey } from '../parts/pages.ts'
import { sections } from '../records/sections.ts'
import { readyTemplates, templates } from '../records/templates.ts'

interface NewSectionDialogProps {
  workspaceId: string
  page: PageKey
  onAdded: (id: string) => void
  onClose: () => void
}

export function NewSectionDialog({ workspaceId, page, onAdded, onClose }: NewSectionDialogProps) {
  const { rows } = templates.useList(workspaceId)
  const { data: ready = [] } = useQuery(readyTemplates)
  const [title, setTitle] = useState('')
  const [chosen, setChosen] = useState('')
  const own = rows.filter(({ type }) => type === page)
  const brought = ready.filter(({ type }) => type === page)
  // Own templates are keyed by id and ready-made ones by name, just as the options of the select
  // below use them. Changing a key on one side only would make the choice find nothing, and the
  // section would begin empty.
  const all = new Map<string, { name: string; content: Json | null }>([
    ...own.map((template) => [template.id, template] as const),
    ...brought.map((template) => [template.name, template] as const),
  ])
  // An empty group becomes an empty list, so spreading it adds no heading without entries.
  const optionsOf = (label: string, options: { value: string; label: string }[]): Options =>
    options.length > 0 ? [{ label, options }] : []

  return (
    <FormDialog
      title="New section"
      submitLabel="Create section"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The choice “An empty text” finds no template here, which leads to a `null` body.
        const template = all.get(chosen)
        // A title of spaces alone counts as none, and the template's name steps in, as the
        // placeholder promises. It has to be `||`, because `??` would keep the empty text.
        const name = title.trim() || template?.name
        // With neither a title nor a template the form gets a message for its `title` field, and
        // nothing is added.
        if (!name) return { title: 'A section needs a title.' }
        const added = await sections.add({
          workspace_id: workspaceId,
          page,
          title: name,
          body: template?.content ?? null,
        })
        onAdded(added.id)
      }}
    >
      <Field label="Title" name="title" help="Visitors see it above the text.">
        <Input
          dir="auto"
          maxLength={300}
          value={title}
          placeholder={all.get(chosen)?.name}
          onValueChange={setTitle}
        />
      </Field>
      <Field label="Begin with">
        <Select
          value={chosen}
          onValueChange={setChosen}
          options={[
            { value: '', label: 'An empty text' },
            ...optionsOf(
              'Your templates',
              own.map(({ id, name }) => ({ value: id, label: name })),
            ),
            ...optionsOf(
              'Ready-made',
              brought.map(({ name }) => ({ value: name, label: name })),
            ),
          ]}
        />
      </Field>
    </FormDialog>
  )
}
