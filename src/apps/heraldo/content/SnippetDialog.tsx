/*
 * Edits one reusable block, or starts a new one, in a dialog. The chosen block type decides which
 * fields are shown, and those fields report the whole content back, which is held in state until
 * saving. Type and content therefore have to change together.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { blockTypes } from '#lib/marketing/emailBlocks.ts'
import { isObject, type JsonObject } from '#lib/read.ts'
import { BlockFields } from '../campaigns/BlockFields.tsx'
import { type Snippet, snippets } from '../records/content.ts'
import { snippetCategories, snippetText } from './snippetLooks.ts'

interface SnippetDialogProps {
  workspaceId: string
  snippet: Snippet | undefined
  onClose: () => void
}

/**
 * Dividers, spacers and dynamic blocks are not offered as snippets.
 */
const types = blockTypes.filter(({ type }) => !['divider', 'spacer', 'dynamic'].includes(type))

/** A block to use again, written with the same fields as in a campaign. */
export function SnippetDialog({ workspaceId, snippet, onClose }: SnippetDialogProps) {
  const [name, setName] = useState(snippet?.name ?? '')
  const [category, setCategory] = useState(snippet?.category ?? 'general')
  const [type, setType] = useState(snippet?.block_type ?? 'text')
  // Three cases: an object is taken as it is, other content of a stored snippet is wrapped as a
  // text, and a new snippet starts with an empty text. The fields below thus always work on an
  // object.
  const [content, setContent] = useState<JsonObject>(() => {
    const held: unknown = snippet?.content
    return isObject(held) ? held : snippet ? { text: snippetText(held) } : { text: '' }
  })
  const save = () =>
    snippets.save(snippet, {
      workspace_id: workspaceId,
      name: name.trim(),
      category,
      block_type: type,
      content: content as never,
    })
  return (
    <FormDialog
      title={snippet ? 'Edit snippet' : 'New snippet'}
      submitLabel="Save"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Category">
        <Select value={category} onValueChange={setCategory} options={snippetCategories} />
      </Field>
      <Field label="Block">
        <Select
          value={type}
          onValueChange={(next) => {
            setType(next)
            // The old content is discarded and the defaults of the new type take its place, since
            // the types have different fields. The spread makes a new object, so the shared
            // defaults are not handed out themselves, and gives an empty one if the type is not
            // found.
            setContent({ ...types.find((known) => known.type === next)?.content })
          }}
          options={types.map(({ type: value, label }) => ({ value, label }))}
        />
      </Field>
      <div className="col-span-2">
        <BlockFields
          workspaceId={workspaceId}
          block={{ id: 'snippet', type, content }}
          onChange={setContent}
        />
      </div>
    </FormDialog>
  )
}
