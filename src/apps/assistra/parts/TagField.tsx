import { type KeyboardEvent, useState } from 'react'
import { Input } from '#core/ui/Input.tsx'
import { splitTags } from '#lib/support/actions.ts'

interface TagFieldProps {
  value: readonly string[]
  onChange: (tags: string[]) => void
  placeholder?: string
  onBlur?: () => void
  onKeyDown?: (event: KeyboardEvent) => void
  className?: string
  'aria-label'?: string
}

/** Tags with commas between them. What is typed stays as it is, so that a comma or blank can follow. */
export function TagField({
  value,
  onChange,
  placeholder = 'tag1, tag2, tag3',
  ...props
}: TagFieldProps) {
  const [text, setText] = useState(value.join(', '))
  // Another record, or somebody else's change.
  const isOwn = splitTags(text).join() === value.join()
  return (
    <Input
      {...props}
      placeholder={placeholder}
      value={isOwn ? text : value.join(', ')}
      onValueChange={(typed) => {
        setText(typed)
        onChange(splitTags(typed))
      }}
    />
  )
}
