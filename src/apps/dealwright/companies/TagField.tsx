/*
 * An input for new tags above the list of those already set. The tags belong to the caller; only
 * the text being typed is kept here.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'

interface TagFieldProps {
  tags: readonly string[]
  onAdd: (tag: string) => void
  onRemove: (tag: string) => void
}

/** Enter or leaving the field adds what was typed. */
export function TagField({ tags, onAdd, onRemove }: TagFieldProps) {
  const [typed, setTyped] = useState('')
  // Passes on the text untrimmed and even when empty, so onAdd has to cope with blanks and
  // repeats. Emptying the field matters after Enter: leaving it later calls this again, then with
  // an empty text instead of the same tag.
  const add = () => {
    onAdd(typed)
    setTyped('')
  }
  // The tag itself is the key of its list item, so the caller must not pass one twice.
  return (
    <div className="flex flex-col gap-2">
      <Field label="Tags">
        <Input
          value={typed}
          placeholder="Add tag"
          onChange={({ target }) => setTyped(target.value)}
          onBlur={add}
          onKeyDown={({ key, nativeEvent }) => {
            // While an input method is composing, Enter confirms the characters and must not add
            // an unfinished tag.
            if (key === 'Enter' && !nativeEvent.isComposing) add()
          }}
        />
      </Field>
      {tags.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {tags.map((tag) => (
            <li key={tag}>
              <Badge>
                {tag}
                <button type="button" aria-label={`Remove ${tag}`} onClick={() => onRemove(tag)}>
                  <X aria-hidden className="size-3" />
                </button>
              </Badge>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
