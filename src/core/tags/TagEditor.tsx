import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Input } from '#core/ui/Input.tsx'
import { matchesSearch } from '#lib/text.ts'
import { TagChip, TagDot } from './TagChip.tsx'

interface TagEditorProps {
  /** The tags of each record that is edited. */
  tagged: readonly (readonly string[])[]
  /** All that can be offered. */
  known: Iterable<string>
  colorOf: (tag: string) => string
  /** Adds it to all of them. The database does, or two people would lose each other's. */
  onAdd: (tag: string) => Promise<unknown>
  onRemove: (tag: string) => unknown
}

/** The tags of one record, or of several at once: what is added or taken away is so for all. */
export function TagEditor({ tagged, known, colorOf, onAdd, onRemove }: TagEditorProps) {
  const [typed, setTyped] = useState('')
  const present = [...new Set(tagged.flat())].sort()
  const onAll = (tag: string) => tagged.every((tags) => tags.includes(tag))
  const offered = [...new Set(known)]
    .filter((tag) => !onAll(tag) && matchesSearch(typed, [tag]))
    .sort()
    .slice(0, 12)

  const add = async (tag: string) => {
    await onAdd(tag)
    setTyped('')
  }
  return (
    <div className="flex flex-col gap-2">
      {present.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {present.map((tag) => (
            <TagChip
              key={tag}
              name={onAll(tag) ? tag : `${tag} (some)`}
              color={colorOf(tag)}
              onRemove={() => onRemove(tag)}
            />
          ))}
        </div>
      )}
      <Input
        aria-label="Add a tag"
        placeholder="Add a tag, then Enter"
        value={typed}
        maxLength={60}
        onValueChange={(next: string) => setTyped(next)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          if (typed.trim()) void add(typed.trim())
        }}
      />
      {offered.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {offered.map((tag) => (
            <button
              key={tag}
              type="button"
              onClick={() => add(tag)}
              className="inline-flex h-6 max-w-40 items-center gap-1.5 rounded-sm border border-dashed px-1.5 text-muted-foreground text-xs hover:bg-accent hover:text-foreground"
            >
              <Plus aria-hidden className="size-3" />
              <TagDot color={colorOf(tag)} />
              <span className="truncate">{tag}</span>
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
