import { cn } from '#core/ui/cn.ts'
import { useDraft } from '#core/ui/useDraft.ts'

interface InlineFieldProps {
  value: string
  /** Missing while the element only shows itself. */
  onChange?: (value: string) => void
  label: string
  placeholder?: string
  className?: string
}

/** A text within an element: it is read, and written in the same place once the element is selected. */
export function InlineField({ value, onChange, label, placeholder, className }: InlineFieldProps) {
  if (onChange) return <Written {...{ value, onChange, label, placeholder, className }} />
  return (
    <span dir="auto" className={cn('block min-w-0 [overflow-wrap:anywhere]', className)}>
      {value || '\u00a0'}
    </span>
  )
}

function Written({
  value,
  onChange,
  label,
  placeholder,
  className,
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
        if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur()
      }}
      className={cn(
        'block w-full min-w-0 select-text rounded-sm bg-transparent outline-none placeholder:opacity-50 focus:bg-foreground/5',
        className,
      )}
    />
  )
}
