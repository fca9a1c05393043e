/*
 * Swaps a button for a text field and hands the trimmed name to onAdd. Enter and leaving the field
 * both go through save.
 */
import { ListPlus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'

/** A button that becomes the field for a new section's name. */
export function AddSection({ onAdd }: { onAdd: (name: string) => unknown }) {
  const [isOpen, setOpen] = useState(false)
  const save = (name: string) => {
    // A blank name closes the field and adds nothing.
    if (name.trim()) onAdd(name.trim())
    setOpen(false)
  }
  if (!isOpen) {
    return (
      <Button
        size="sm"
        variant="ghost"
        className="text-muted-foreground"
        onClick={() => setOpen(true)}
      >
        <ListPlus aria-hidden /> Add section
      </Button>
    )
  }
  return (
    <Input
      autoFocus
      aria-label="Name of the new section"
      placeholder="Section name"
      maxLength={300}
      className="w-56"
      onBlur={(event) => save(event.target.value)}
      onKeyDown={(event) => {
        // Keeps typed keys from shortcuts further up.
        event.stopPropagation()
        // Enter and Escape belong to the input method while it composes a word.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') save(event.currentTarget.value)
        if (event.key === 'Escape') setOpen(false)
      }}
    />
  )
}
