import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { readTypedTasks } from '#lib/tasks/typedTasks.ts'
import type { NewTask } from '../records/taskActions.ts'

interface AddTaskLineProps {
  label?: string
  placeholder?: string
  onAdd: (tasks: readonly NewTask[]) => void
}

/**
 * Takes one task after the other: Enter adds it and waits for the next. Several pasted lines become several tasks,
 * each with a priority and a day behind its title where they stand there.
 */
export function AddTaskLine({
  label = 'Add task',
  placeholder = 'Task name, Enter for the next one',
  onAdd,
}: AddTaskLineProps) {
  const { conventions } = useNotation()
  const [text, setText] = useState<string>()
  const submit = () => {
    const title = text?.trim()
    if (title) onAdd([{ title }])
    setText(title ? '' : undefined)
  }
  if (text === undefined) {
    return (
      <button
        type="button"
        onClick={() => setText('')}
        className="flex h-9 w-full items-center gap-2 rounded-md px-2 text-left text-muted-foreground hover:bg-accent hover:text-foreground"
      >
        <Plus aria-hidden className="size-4" /> {label}
      </button>
    )
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: it opens to be typed into.
      autoFocus
      aria-label={label}
      placeholder={placeholder}
      value={text}
      maxLength={1000}
      onChange={(event) => setText(event.target.value)}
      onPaste={(event) => {
        const pasted = event.clipboardData.getData('text')
        if (!/[\r\n]/.test(pasted.trim())) return
        event.preventDefault()
        onAdd(readTypedTasks((text ?? '') + pasted, conventions.dayOrder))
        setText('')
      }}
      onBlur={submit}
      onKeyDown={(event) => {
        event.stopPropagation()
        // Enter and Escape belong to the Japanese or Chinese word that is being chosen.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') submit()
        if (event.key === 'Escape') setText(undefined)
      }}
      className="h-9 w-full rounded-md border border-ring bg-field px-8 outline-none"
    />
  )
}
