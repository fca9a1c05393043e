import { Search, X } from 'lucide-react'
import { type Ref, useRef } from 'react'
import { cn } from './cn.ts'
import { controlBoxClass } from './controlClass.ts'

interface SearchFieldProps {
  value: string
  onValueChange: (text: string) => void
  /** What is searched: "Search shareholders". */
  label: string
  ref?: Ref<HTMLInputElement>
  autoFocus?: boolean
  className?: string
}

/** Escape empties it first, and only then closes what is around it. */
export function SearchField({
  value,
  onValueChange,
  label,
  ref,
  autoFocus,
  className,
}: SearchFieldProps) {
  const own = useRef<HTMLDivElement>(null)
  return (
    <div
      ref={own}
      className={cn(
        controlBoxClass,
        'relative flex h-8 w-64 max-w-full items-center pr-1 max-sm:w-full',
        className,
      )}
    >
      <Search
        aria-hidden
        className="pointer-events-none absolute left-2.5 size-4 text-muted-foreground"
      />
      <input
        ref={ref}
        type="search"
        value={value}
        aria-label={label}
        placeholder={label}
        // biome-ignore lint/a11y/noAutofocus: asked for by screens that open to be searched.
        autoFocus={autoFocus}
        onChange={(event) => onValueChange(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || !value) return
          event.preventDefault()
          event.stopPropagation()
          onValueChange('')
        }}
        className="h-full min-w-0 flex-1 bg-transparent pl-8.5 outline-none [&::-webkit-search-cancel-button]:hidden"
      />
      {value && (
        <button
          type="button"
          aria-label="Clear search"
          onClick={() => {
            onValueChange('')
            own.current?.querySelector('input')?.focus()
          }}
          className="flex size-6 items-center justify-center rounded-sm text-muted-foreground hover:bg-accent hover:text-foreground"
        >
          <X aria-hidden className="size-3.5" />
        </button>
      )}
    </div>
  )
}
