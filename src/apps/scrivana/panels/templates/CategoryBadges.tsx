import { cn } from '#core/ui/cn.ts'

interface CategoryBadgesProps {
  categories: readonly string[]
  value: string | undefined
  onChange: (category: string | undefined) => void
}

/** One category, or all. */
export function CategoryBadges({ categories, value, onChange }: CategoryBadgesProps) {
  return (
    <fieldset aria-label="Category" className="flex flex-wrap gap-1">
      {[undefined, ...categories].map((category) => (
        <button
          key={category ?? ''}
          type="button"
          aria-pressed={category === value}
          onClick={() => onChange(category === value ? undefined : category)}
          className={cn(
            'h-6 rounded-full border px-2.5 font-medium text-xs transition-colors',
            category === value
              ? 'border-primary-fill bg-primary-fill text-white'
              : 'text-muted-foreground hover:bg-accent hover:text-foreground',
          )}
        >
          {category ?? 'All'}
        </button>
      ))}
    </fieldset>
  )
}
