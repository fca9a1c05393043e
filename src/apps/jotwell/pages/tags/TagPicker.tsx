import { Plus, Tag as TagSign, Trash2 } from 'lucide-react'
import { type ReactElement, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { matchesSearch } from '#lib/text.ts'
import { TagChip } from './TagChip.tsx'
import { shadeOf, TAG_COLORS } from './tagColors.ts'
import type { Tag } from './useTags.ts'

interface TagPickerProps {
  allTags: readonly Tag[]
  selectedTagIds: readonly string[]
  onToggleTag: (tagId: string, tag: Tag) => unknown
  onCreateTag: (name: string, color: string) => Promise<Tag | null | undefined>
  onDeleteTag?: (tagId: string) => unknown
  trigger?: ReactElement
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
}

const button = (
  <Button variant="ghost" size="sm" className="text-muted-foreground">
    <TagSign aria-hidden /> Tags
  </Button>
)

/** Chooses the tags of a page, and makes new ones on the way. */
export function TagPicker({
  allTags,
  selectedTagIds,
  onToggleTag,
  onCreateTag,
  onDeleteTag,
  trigger = button,
  side = 'bottom',
  align = 'start',
}: TagPickerProps) {
  const [search, setSearch] = useState('')
  const [color, setColor] = useState<string>('blue')
  const [busy, run] = useBusy()
  const typed = search.trim()
  const found = allTags.filter(({ name }) => matchesSearch(search, [name]))
  const known = allTags.find(({ name }) => name.toLowerCase() === typed.toLowerCase())
  const isNew = typed !== '' && !known
  const create = () =>
    run(async () => {
      const tag = await onCreateTag(typed, color)
      if (!tag) return
      setSearch('')
      await onToggleTag(tag.id, tag)
    })

  return (
    <Popover trigger={trigger} side={side} align={align} isSticky className="w-72 p-2">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: follows Enter in the field. */}
      <div
        className="flex flex-col gap-2"
        onKeyDown={(event) => {
          const isField = event.target instanceof HTMLInputElement && event.target.type === 'search'
          if (event.key !== 'Enter' || !isField || !typed) return
          event.preventDefault()
          if (busy) return
          if (isNew) void create()
          else if (known) void onToggleTag(known.id, known)
        }}
      >
        <SearchField
          autoFocus
          value={search}
          onValueChange={setSearch}
          label="Search or create tag..."
          className="w-full"
        />
        {found.length > 0 && (
          <ul aria-label="Tags" className="flex max-h-56 flex-col overflow-y-auto">
            {found.map((tag) => (
              <li
                key={tag.id}
                className="group/tag flex h-8 items-center gap-1 rounded-md px-1.5 hover:bg-accent"
              >
                <Checkbox
                  className="min-w-0 flex-1"
                  checked={selectedTagIds.includes(tag.id)}
                  onCheckedChange={() => onToggleTag(tag.id, tag)}
                  label={
                    <TagChip color={tag.color}>
                      <span className="truncate">{tag.name}</span>
                    </TagChip>
                  }
                />
                {onDeleteTag && (
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label={`Delete the tag ${tag.name}`}
                    className="not-group-hover/tag:out-of-sight"
                    onClick={() => onDeleteTag(tag.id)}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
        {isNew && (
          <div className="flex flex-col gap-2">
            <Button
              variant="ghost"
              size="sm"
              busy={busy}
              onClick={create}
              className="justify-start"
            >
              <Plus aria-hidden />
              <span className="truncate">Create "{typed}"</span>
            </Button>
            <fieldset className="flex items-center gap-1 px-1.5">
              <legend className="sr-only">Tag color</legend>
              <span aria-hidden className="mr-1 whitespace-nowrap text-muted-foreground text-xs">
                Tag color
              </span>
              {TAG_COLORS.map((name) => (
                <button
                  key={name}
                  type="button"
                  aria-label={name}
                  aria-pressed={name === color}
                  onClick={() => setColor(name)}
                  style={{ background: shadeOf(name) }}
                  className={cn(
                    'size-4 rounded-full',
                    name === color && 'ring-2 ring-ring ring-offset-1 ring-offset-popover',
                  )}
                />
              ))}
            </fieldset>
          </div>
        )}
        {allTags.length === 0 && !typed && (
          <p className="px-1.5 pb-1 text-muted-foreground">No tags yet. Type to create one.</p>
        )}
      </div>
    </Popover>
  )
}
