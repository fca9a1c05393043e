import { LayoutTemplate } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { CategoryBadges } from './CategoryBadges.tsx'
import type { Template } from './readTemplate.ts'
import { findTemplates, templateCategories } from './templates.ts'

interface TemplatesSidebarPanelProps {
  onSelectTemplate: (template: Template) => unknown
}

export function TemplatesSidebarPanel({ onSelectTemplate }: TemplatesSidebarPanelProps) {
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<string>()
  const [busy, run] = useBusy()
  const found = findTemplates(search, category)
  return (
    <div className="flex flex-col gap-3">
      <SearchField
        label="Search templates..."
        value={search}
        onValueChange={setSearch}
        className="w-full"
      />
      <CategoryBadges categories={templateCategories} value={category} onChange={setCategory} />
      {found.length === 0 && (
        <EmptyHint icon={LayoutTemplate} title="No templates found" hint="Try other words." />
      )}
      <div className="flex flex-col gap-1.5">
        {found.map((template) => (
          <button
            key={template.id}
            type="button"
            disabled={busy}
            onClick={() => run(async () => onSelectTemplate(template))}
            className="flex items-start gap-2.5 rounded-lg border bg-card p-2.5 text-left transition-colors hover:border-input hover:bg-muted disabled:opacity-60"
          >
            <span aria-hidden className="text-lg leading-5">
              {template.icon}
            </span>
            <span className="min-w-0 flex-1">
              <span className="block truncate font-medium">{template.title}</span>
              <span className="mt-0.5 mb-1.5 line-clamp-2 text-muted-foreground text-xs">
                {template.description}
              </span>
              <Badge tone="outline">{template.category}</Badge>
            </span>
          </button>
        ))}
      </div>
    </div>
  )
}
