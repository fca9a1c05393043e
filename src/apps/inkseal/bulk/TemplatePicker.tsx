import { Check } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { readList } from '#lib/read.ts'
import type { SigningTemplate } from '../records/templates.ts'

interface TemplatePickerProps {
  templates: readonly SigningTemplate[]
  selectedId: string | null
  onSelect: (id: string) => void
  searchQuery: string
  onSearch: (text: string) => void
  isLoading: boolean
}

export function TemplatePicker({
  templates,
  selectedId,
  onSelect,
  searchQuery,
  onSearch,
  isLoading,
}: TemplatePickerProps) {
  const wanted = searchQuery.toLowerCase()
  const shown = templates.filter(({ name }) => name.toLowerCase().includes(wanted))
  const grid = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3'
  return (
    <div className="flex flex-col gap-4">
      <SearchField value={searchQuery} onValueChange={onSearch} label="Search templates..." />
      {isLoading ? (
        <div role="status" aria-label="Loading" className={grid}>
          {[0, 1, 2].map((card) => (
            <div key={card} className="h-24 animate-pulse rounded-lg border bg-muted" />
          ))}
        </div>
      ) : shown.length === 0 ? (
        <p className="py-6 text-center text-muted-foreground">No templates found</p>
      ) : (
        <div role="radiogroup" aria-label="Template" className={grid}>
          {shown.map(({ id, name, description, fields_config, usage_count }) => (
            // biome-ignore lint/a11y/useSemanticElements: a card with more than a label
            <button
              key={id}
              type="button"
              role="radio"
              aria-checked={id === selectedId}
              onClick={() => onSelect(id)}
              className={cn(
                'relative flex flex-col gap-1 rounded-lg border bg-card p-3.5 text-left transition-colors hover:border-muted-foreground',
                id === selectedId && 'border-primary bg-primary-tint hover:border-primary',
              )}
            >
              <span className="truncate pr-6 font-medium">{name}</span>
              <span className="line-clamp-2 text-muted-foreground">
                {description || 'No description'}
              </span>
              <span className="mt-auto text-muted-foreground text-xs">
                {readList(fields_config).length} fields · Used {usage_count}×
              </span>
              {id === selectedId && (
                <Check aria-hidden className="absolute top-3.5 right-3.5 size-4 text-primary" />
              )}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
