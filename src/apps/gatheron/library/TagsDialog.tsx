/*
 * Lists the tags of a workspace with a delete button each, and takes new ones through a small form
 * below. The rows come from `tags.useList`, while the form holds its own name and colour until it
 * is sent. The list is left out as long as there are no rows, so an empty workspace sees the form
 * alone.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { tags } from '../records/recordings.ts'

/**
 * Offered as presets in the palette; the first is also the colour a new tag starts with.
 */
const colors = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ef4444', '#ec4899']

export function TagsDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  const { rows } = tags.useList(workspaceId)
  const [name, setName] = useState('')
  const [color, setColor] = useState(colors[0]!)
  return (
    <Dialog
      open
      size="sm"
      onOpenChange={onClose}
      title="Tags"
      description="For all recordings of the workspace."
    >
      <DialogBody>
        {rows.length > 0 && (
          <ul className="divide-y rounded-lg border">
            {rows.map((tag) => (
              <li key={tag.id} className="flex min-h-10 items-center gap-2 px-3">
                <span
                  aria-hidden
                  style={{ background: tag.color }}
                  className="size-2.5 rounded-full"
                />
                <span className="min-w-0 flex-1 truncate">{tag.name}</span>
                <IconButton
                  icon={Trash2}
                  label={`Delete “${tag.name}”`}
                  onClick={() => void tags.remove(tag.id)}
                />
              </li>
            ))}
          </ul>
        )}
        <Form
          aria-label="New tag"
          onSubmit={async () => {
            // The key is the `name` of the field below, which ties the message to it. A name of
            // spaces alone ends here too.
            if (!name.trim()) return { name: 'Give it a name.' }
            await tags.add({ workspace_id: workspaceId, name: name.trim(), color })
            // Reached only once the tag was added: if `add` throws, the typed name stays. The
            // colour is kept for the next tag in either case.
            setName('')
          }}
        >
          <Field label="New tag" name="name">
            <Input maxLength={100} value={name} onValueChange={setName} />
          </Field>
          <ColorPalette label="Color" presets={colors} value={color} onChange={setColor} />
          <Button type="submit" variant="outline" className="self-end">
            Add
          </Button>
        </Form>
      </DialogBody>
      <div className="h-5" />
    </Dialog>
  )
}
