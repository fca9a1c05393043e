/*
 * Lists the tags of a workspace and opens one of two dialogs over the list. RegisterView opens the
 * dialog for adding or editing and passes it the tag, or none for a new one; it needs a known
 * workspace. Merging runs beside that: a row's action puts its tag into state, and the merge
 * dialog stands as long as that state is set. Both dialogs write through useHelpdeskTags.
 */
import { Merge, Tag as TagIcon } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ColorChoice } from '../parts/ColorChoice.tsx'
import { colorOf } from '../parts/looks.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type Tag, tagRecords, useHelpdeskTags } from '../records/order.ts'

/** The workspace's tags. A new name reaches the tickets, and two tags can become one. */
export default function TagManager() {
  const { workspaceId, canEdit } = useHelpdesk()
  const [merged, setMerged] = useState<Tag>()
  // Built inside the component because the merge action needs setMerged. React keeps that setter
  // the same between renders, so the empty dependency list can't leave a stale one behind, and
  // RegisterView gets the same register each time.
  const register = useMemo(
    () =>
      defineRegister<Tag>({
        id: 'tag',
        noun: 'tag',
        icon: TagIcon,
        hint: 'Words that bring tickets together: refund, delivery, bug.',
        records: tagRecords,
        removal: 'Tickets keep the word.',
        fields: [
          {
            key: 'name',
            label: 'Name',
            width: 220,
            cell: ({ name, color }) => (
              <Badge tone="outline">
                <span
                  aria-hidden
                  className="size-2 rounded-full"
                  style={{ background: colorOf(color) }}
                />
                {name}
              </Badge>
            ),
          },
          { key: 'description', label: 'Meaning' },
        ],
        actions: (tag) => [
          {
            id: `tag.merge.${tag.id}`,
            label: 'Merge into another',
            icon: Merge,
            // Nothing is merged here. The tag is remembered, which opens the dialog, and the work
            // waits for its submit.
            run: () => setMerged(tag),
          },
        ],
      }),
    [],
  )
  return (
    <>
      <RegisterView
        register={register}
        scopeId={workspaceId}
        canEdit={canEdit}
        dialog={(tag, close) =>
          workspaceId && <TagDialog workspaceId={workspaceId} tag={tag} onClose={close} />
        }
      />
      {merged && <MergeDialog tag={merged} onClose={() => setMerged(undefined)} />}
    </>
  )
}

interface TagDialogProps {
  workspaceId: string
  tag: Tag | undefined
  onClose: () => void
}

function TagDialog({ workspaceId, tag, onClose }: TagDialogProps) {
  const { createTag, updateTag, renameTag } = useHelpdeskTags()
  // The three fields take their start values from the tag on mount. A later change of the tag prop
  // would not reach them, so another tag needs a newly mounted dialog.
  const [name, setName] = useState(tag?.name ?? '')
  const [description, setDescription] = useState(tag?.description ?? '')
  const [color, setColor] = useState(tag?.color ?? 'violet')
  return (
    <FormDialog
      title={tag ? 'Edit tag' : 'Add tag'}
      submitLabel="Save"
      size="sm"
      canSubmit={name.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => {
        // A meaning of nothing but spaces is trimmed to an empty text and saved as null.
        const look = { color, description: description.trim() || null }
        if (!tag) {
          await createTag({ workspace_id: workspaceId, name, ...look })
          return
        }
        // The name goes its own way because the tickets must follow it, and it goes first: if
        // renaming throws, the color and meaning stay unsaved. A name that differs only by outer
        // spaces, "bug " for "bug", starts no renaming.
        if (name.trim() !== tag.name) await renameTag(tag.id, name)
        await updateTag({ id: tag.id, ...look })
      }}
    >
      <Field label="Name" help={tag && 'Its tickets get the new name, too.'}>
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Meaning" optional>
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <Field label="Color">
        <ColorChoice value={color} onChange={setColor} />
      </Field>
    </FormDialog>
  )
}

function MergeDialog({ tag, onClose }: { tag: Tag; onClose: () => void }) {
  const { tags, mergeTag } = useHelpdeskTags()
  const [target, setTarget] = useState<string | null>(null)
  return (
    <FormDialog
      title={`Merge “${tag.name}”`}
      description="All its tickets get the other tag in its place. This can’t be taken back."
      submitLabel="Merge"
      size="sm"
      destructive
      canSubmit={target !== null}
      onClose={onClose}
      onSubmit={async () => {
        // The tag that disappears is given by its id, the one that stays by its name, as the
        // options above carry names as values. The list leaves out the tag itself, so it can't be
        // merged into itself by id.
        if (target) await mergeTag({ sourceId: tag.id, targetName: target })
      }}
    >
      <Field label="Into">
        <Select
          value={target}
          onValueChange={setTarget}
          options={tags
            .filter(({ id }) => id !== tag.id)
            .map(({ name }) => ({ value: name, label: name }))}
        />
      </Field>
    </FormDialog>
  )
}
