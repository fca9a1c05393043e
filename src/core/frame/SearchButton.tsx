import { Search } from 'lucide-react'
import { useHasFinders } from '#core/ui/finders.ts'
import { Kbd } from '#core/ui/Kbd.tsx'

/**
 * Looks like a search field and opens the palette. A narrow window has room for its icon only.
 */
export function SearchButton({ onClick }: { onClick: () => void }) {
  return (
    <button
      type="button"
      data-tour="search"
      onClick={onClick}
      className="flex h-7 w-full items-center gap-2 rounded-md border bg-background px-2.5 text-left text-muted-foreground transition-colors hover:border-input max-md:border-transparent max-md:bg-transparent max-md:px-1.5 max-md:hover:bg-accent"
    >
      <Search aria-hidden className="size-3.5 max-md:size-4" />
      <span className="flex-1 truncate max-md:sr-only">
        {useHasFinders() ? 'Search or jump to…' : 'Jump to…'}
      </span>
      <span className="max-md:hidden">
        <Kbd keys="⌘K" />
      </span>
    </button>
  )
}
