/*
 * Lists an app's tags under their group headings and lets people add, change and remove them. The
 * rows come from the `tags` query, and nothing here alters them: `onSave` and `onRemove` hand the
 * work to the caller, who must bring the new rows in through `tags`. The one piece of state in
 * `TagManager` is `edited`, which decides whether `TagDialog` is mounted and for which tag. The
 * dialog checks the name against the loaded ones, then passes a `TagLook` up, where `TagManager`
 * adds the former tag before calling `onSave`.
 */
import { Pencil, Plus, Tag as TagIcon, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { RadioGroup } from '#core/ui/RadioGroup.tsx'
import { plural } from '#lib/text.ts'
import { ColorChoice } from './ColorChoice.tsx'
import { TagDot } from './TagChip.tsx'
import { newColor, tagColorPalette, unknownColor } from './tagColors.ts'

export interface ManagedTag {
  name: string
  /** None for one that somebody typed on a record and that has no look of its own yet. */
  color?: string
  /**
   * The `value` of one of the manager's groups; a tag without it is listed under the last of them.
   */
  group?: string
  /** How many records carry it. */
  count: number
}

/**
 * A look always has a name and a colour, though a `ManagedTag` may lack the colour. The count
 * stays out, since it follows from the records and is nothing to choose.
 */
export type TagLook = Required<Pick<ManagedTag, 'name' | 'color'>> & Pick<ManagedTag, 'group'>

interface TagManagerProps<Tag extends ManagedTag> {
  tags: QueryState<readonly Tag[]>
  /** What carries the tags: "agreement". */
  noun: string
  /** "Tags label agreements across folders." */
  hint: string
  /**
   * Stands in the list's place while there are no tags, whereas `hint` is shown above the list at
   * all times.
   */
  example: string
  /** Headings that tags can stand under; the last is for those without. */
  groups?: readonly { value: string; label: string }[]
  /** Adds a tag, or gives the former one another name and look, on all that carry it. */
  onSave: (look: TagLook, former?: Tag) => Promise<unknown>
  /** Takes it from all that carry it. */
  onRemove: (tag: Tag) => unknown
}

/** Every tag with its colour, its group and how many records carry it. */
export function TagManager<Tag extends ManagedTag>(props: TagManagerProps<Tag>) {
  // Without `groups` there is a single one with the value '' and no label, so ungrouped tags form
  // one list without a heading and the dialog offers no choice of group.
  const { tags, noun, hint, example, groups = [{ value: '', label: '' }], onSave, onRemove } = props
  // Undefined while the dialog is closed, 'new' for a tag yet to be made, otherwise the tag being
  // changed. Closing unmounts the dialog, so its fields start afresh from the next tag.
  const [edited, setEdited] = useState<Tag | 'new'>()
  // Undefined for a new tag, which is how both the dialog and `onSave` tell adding from changing.
  const former = edited === 'new' ? undefined : edited
  const remove = async (tag: Tag) => {
    // A tag that no record carries goes without a question. With a count of 3 the dialog opens
    // first, and declining it leaves `onRemove` uncalled.
    const isSure =
      tag.count === 0 ||
      (await confirm({
        title: `Remove “${tag.name}”?`,
        description: `It is taken from ${plural(tag.count, noun)}. The ${noun}s stay.`,
        confirmLabel: 'Remove',
        destructive: true,
      }))
    if (isSure) await onRemove(tag)
  }
  // The fallback for tags without a group. With the groups "priority" and "custom", a tag lacking
  // one is compared as "custom" and so lands under the last heading.
  const last = groups.at(-1)?.value
  return (
    <section aria-label="Tags" className="flex flex-col gap-4">
      <div className="flex items-center justify-between gap-4">
        <p className="text-muted-foreground">{hint}</p>
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> New tag
        </Button>
      </div>
      <QueryView
        query={tags}
        failure="The tags could not be loaded."
        empty={<EmptyHint icon={TagIcon} title="No tags yet" hint={example} />}
      >
        {(rows) =>
          groups.map(({ value, label }) => {
            const own = rows.filter(({ group = last }) => group === value)
            // A group without tags is left out together with its heading.
            if (own.length === 0) return null
            return (
              <div key={value}>
                {label && (
                  <h4 className="mb-1 font-medium text-muted-foreground text-xs">{label}</h4>
                )}
                <ul className="divide-y rounded-lg border bg-card">
                  {own.map((tag) => (
                    <li key={tag.name} className="flex h-9 items-center gap-2 pr-1 pl-3">
                      <TagDot color={tag.color ?? unknownColor} />
                      <span className="min-w-0 flex-1 truncate">{tag.name}</span>
                      <span className="text-muted-foreground text-xs tabular-nums">
                        {plural(tag.count, noun)}
                      </span>
                      <IconButton
                        icon={Pencil}
                        size="icon-sm"
                        label={`Change ${tag.name}`}
                        onClick={() => setEdited(tag)}
                      />
                      <IconButton
                        icon={Trash2}
                        size="icon-sm"
                        label={`Remove ${tag.name}`}
                        onClick={() => remove(tag)}
                      />
                    </li>
                  ))}
                </ul>
              </div>
            )
          })
        }
      </QueryView>
      {edited && (
        <TagDialog
          tag={former}
          taken={tags.data?.map(({ name }) => name) ?? []}
          groups={groups}
          onSave={(look) => onSave(look, former)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </section>
  )
}

interface TagDialogProps {
  tag: ManagedTag | undefined
  /**
   * Names of the loaded tags, including the one being changed, which is why the check on submit
   * has to exempt its own name.
   */
  taken: readonly string[]
  groups: readonly { value: string; label: string }[]
  onSave: (look: TagLook) => Promise<unknown>
  onClose: () => void
}

/**
 * Holds the look in local state until it is submitted, so that closing the dialog drops the
 * changes. The fields read `tag` at mounting alone; a later change of that prop does not reach
 * them.
 */
function TagDialog({ tag, taken, groups, onSave, onClose }: TagDialogProps) {
  const [name, setName] = useState(tag?.name ?? '')
  // A tag without a colour starts at `newColor` here, although its row shows `unknownColor`.
  // Saving it therefore gives it a colour of its own, even if just the name was changed.
  const [color, setColor] = useState(tag?.color ?? newColor)
  const [group, setGroup] = useState(tag?.group ?? groups.at(-1)?.value ?? '')
  return (
    <FormDialog
      size="sm"
      title={tag ? 'Change tag' : 'New tag'}
      submitLabel="Save"
      onSubmit={async () => {
        // Trimmed before both checks, so a name of blanks counts as empty and “ urgent ” collides
        // with “urgent”.
        const wanted = name.trim()
        if (!wanted) return { name: 'Give it a name.' }
        // Keeping the name is allowed, or a change of colour alone would be refused. Changing
        // “urgent” to “north hall” is refused if that one exists. The comparison is exact, so
        // “Urgent” may stand beside “urgent”.
        if (wanted !== tag?.name && taken.includes(wanted)) return { name: 'There is one already.' }
        await onSave({ name: wanted, color, group })
      }}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input value={name} maxLength={60} onValueChange={(next: string) => setName(next)} />
      </Field>
      <Field label="Colour">
        <ColorChoice colors={tagColorPalette} value={color} onChange={setColor} />
      </Field>
      {groups.length > 1 && (
        <Field label="Group">
          <RadioGroup value={group} onValueChange={setGroup} options={[...groups]} />
        </Field>
      )}
    </FormDialog>
  )
}
