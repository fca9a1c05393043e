import { cn } from '#core/ui/cn.ts'
import { useDraft } from '#core/ui/useDraft.ts'

interface InlineFieldProps {
  value: string
  /** Missing while the element only shows itself. `seen` is what stood there before a colleague wrote there, too. */
  onChange?: (value: string, seen?: string) => void
  label: string
  placeholder?: string
  className?: string
  /** Goes on after Enter, as in the next item of a list. */
  onEnter?: (field: HTMLInputElement) => void
}

/** A text within an element: it is read, and written in the same place once the element is selected. */
export function InlineField(props: InlineFieldProps) {
  const { value, onChange, className } = props
  if (onChange) return <Written {...props} onChange={onChange} />
  return (
    <span dir="auto" className={cn('block min-w-0 [overflow-wrap:anywhere]', className)}>
      {value || '\u00a0'}
    </span>
  )
}

/** From the title of a list one goes on to its first line; behind the last field of an element the writing ends. */
function writeInNext(field: HTMLInputElement): void {
  const fields = [
    ...(field
      .closest('[data-stage-element]')
      ?.querySelectorAll<HTMLInputElement>('input:not([type=checkbox]), textarea') ?? []),
  ]
  const next = fields[fields.indexOf(field) + 1]
  if (next) {
    next.focus()
    next.select()
  } else field.blur()
}

function Written({
  value,
  onChange,
  label,
  placeholder,
  className,
  onEnter,
}: Required<Pick<InlineFieldProps, 'onChange'>> & InlineFieldProps) {
  const draft = useDraft(value, onChange)
  return (
    <input
      aria-label={label}
      placeholder={placeholder}
      dir="auto"
      {...draft}
      onKeyDown={(event) => {
        event.stopPropagation()
        // Enter also ends a word that is still being composed, as in Japanese.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter' && onEnter) onEnter(event.currentTarget)
        else if (event.key === 'Enter') writeInNext(event.currentTarget)
        else if (event.key === 'Escape') event.currentTarget.blur()
      }}
      className={cn(
        'block w-full min-w-0 select-text rounded-sm bg-transparent outline-none placeholder:opacity-50 focus:bg-foreground/5',
        className,
      )}
    />
  )
}
