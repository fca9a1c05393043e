import { Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button, type ButtonVariant } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'

interface InlineAddItemProps {
  placeholder?: string
  onAdd: (text: string) => void
  variant?: ButtonVariant
}

/** A button that becomes a field for the new item's name. */
export function InlineAddItem({
  placeholder = 'Add new item...',
  onAdd,
  variant = 'ghost',
}: InlineAddItemProps) {
  const [text, setText] = useState<string>()
  /** The field is left as well when a key closes it. */
  const isDone = useRef(false)
  const close = (isKept: boolean) => {
    if (isDone.current) return
    isDone.current = true
    if (isKept && text?.trim()) onAdd(text.trim())
    setText(undefined)
  }
  if (text === undefined) {
    return (
      <Button
        variant={variant}
        size="sm"
        onClick={() => {
          isDone.current = false
          setText('')
        }}
        className={variant === 'ghost' ? 'justify-start text-muted-foreground' : undefined}
      >
        <Plus aria-hidden /> New
      </Button>
    )
  }
  return (
    <Input
      autoFocus
      aria-label={placeholder}
      placeholder={placeholder}
      value={text}
      onValueChange={setText}
      onBlur={() => close(true)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') close(true)
        if (event.key === 'Escape') {
          event.stopPropagation()
          close(false)
        }
      }}
      className="h-7 min-w-0 max-w-64 text-xs"
    />
  )
}
