/*
 * Combines a search field with a popover of filter presets, built in or saved by the user. The
 * filter itself belongs to the parent: typing, choosing a preset and clearing each send a whole
 * new filter through onFilter. The user's own presets are kept as a stored value under one key,
 * and saving or deleting writes a new list there. The button takes the name of the preset that
 * matches the present filter, so no chosen preset has to be remembered.
 */
import { Bookmark, Plus, Star, X } from 'lucide-react'
import { type Ref, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { readList } from '#lib/read.ts'
import { builtInPresets, type FilterPreset, noFilter, type SegmentFilter } from './filters.ts'

interface FilterBarProps {
  filter: SegmentFilter
  onFilter: (filter: SegmentFilter) => void
  searchRef: Ref<HTMLInputElement>
}

/**
 * The cast gives the entries a type but does not look into them. Stored presets outlive a release,
 * so a change to FilterPreset has to reckon with lists saved in the earlier shape.
 */
const readPresets = (stored: unknown) => readList(stored) as readonly FilterPreset[]

/** Narrows the segments by words and by what they are. */
export function FilterBar({ filter, onFilter, searchRef }: FilterBarProps) {
  const [own, store] = useStoredValue('versalo-filter-presets', readPresets)
  const [isOpen, setOpen] = useState(false)
  // Undefined means that the form is closed, and an empty string that it is open with nothing
  // typed yet. The two must not be merged, or the form would vanish when the last letter is
  // deleted.
  const [name, setName] = useState<string>()
  // Search words do not count as narrowing here, so they leave the label of the button alone. The
  // clear button checks them separately.
  const isNarrowed = filter.conditions.length > 0 || filter.only
  // The search is blanked on both sides, so a preset stays recognised while the user types.
  // Comparing as JSON depends on order: the same conditions in another order, or an object with
  // its keys arranged differently, do not match. Built-in presets come first and win over an equal
  // one of the user's own.
  const current = [...builtInPresets, ...own].find(
    (preset) =>
      JSON.stringify({ ...preset.filter, search: '' }) ===
      JSON.stringify({ ...filter, search: '' }),
  )
  // The disabled button does not rule out a blank name by itself, so it is refused here too and
  // the form stays open. The filter is stored with its search words, which come back when the
  // preset is applied even though the comparison above ignores them. The random id lets two
  // presets share a name and still be deleted singly.
  const save = () => {
    if (!name?.trim()) return
    store([
      ...own,
      { id: crypto.randomUUID(), name: name.trim(), filter: { ...filter }, isBuiltIn: false },
    ])
    setName(undefined)
  }
  return (
    <>
      <SearchField
        ref={searchRef}
        label="Search segments"
        className="w-52"
        value={filter.search}
        onValueChange={(search) => onFilter({ ...filter, search })}
      />
      <Popover
        title="Quick Filters"
        open={isOpen}
        onOpenChange={setOpen}
        className="w-64"
        trigger={
          <Button variant={isNarrowed ? 'secondary' : 'outline'} size="sm">
            {isNarrowed ? (current?.name ?? 'Filtered') : 'Presets'}
          </Button>
        }
      >
        <ul>
          {[...builtInPresets, ...own].map((preset) => (
            <li key={preset.id} className="group flex items-center">
              <Button
                variant="ghost"
                size="sm"
                className="min-w-0 flex-1 justify-start"
                onClick={() => {
                  // A preset replaces the entire filter, including what stands in the search
                  // field.
                  onFilter(preset.filter)
                  setOpen(false)
                }}
              >
                {preset.isBuiltIn ? (
                  <Star aria-hidden className="text-warning" />
                ) : (
                  <Bookmark aria-hidden className="text-primary" />
                )}
                <span className="truncate">{preset.name}</span>
              </Button>
              {!preset.isBuiltIn && (
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={`Delete ${preset.name}`}
                  onClick={() => store(own.filter(({ id }) => id !== preset.id))}
                />
              )}
            </li>
          ))}
        </ul>
        {name === undefined ? (
          <Button
            variant="ghost"
            size="sm"
            className="mt-1 w-full justify-start"
            onClick={() => setName('')}
          >
            <Plus aria-hidden /> Save Current Filter
          </Button>
        ) : (
          <form
            className="mt-1 flex gap-1"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault()
              save()
            }}
          >
            <Input
              autoFocus
              aria-label="Preset name"
              placeholder="Preset name..."
              value={name}
              onValueChange={setName}
              onKeyDown={(event) => {
                // Escape is meant for the name form alone. Stopping it here keeps it from handlers
                // further up, so the first press drops the name and leaves the popover open.
                if (event.key !== 'Escape') return
                event.stopPropagation()
                setName(undefined)
              }}
            />
            <Button type="submit" size="sm" disabled={!name.trim()}>
              Save
            </Button>
          </form>
        )}
      </Popover>
      {(isNarrowed || filter.search) && (
        <IconButton
          icon={X}
          size="icon-sm"
          label="Show all segments"
          onClick={() => onFilter(noFilter)}
        />
      )}
    </>
  )
}
