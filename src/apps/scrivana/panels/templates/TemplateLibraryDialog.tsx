import { LayoutTemplate } from 'lucide-react'
import { useState } from 'react'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { useDocumentHandlers } from '../../records/useDocumentHandlers.ts'
import { readerViews } from '../../text/readerViews.tsx'
import { CategoryBadges } from './CategoryBadges.tsx'
import { findTemplates, templateCategories } from './templates.ts'
import { useTemplate } from './useTemplate.ts'

/** All templates, each to be read before it is taken. */
export default function TemplateLibraryDialog({ open, onClose }: OverlayProps) {
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<string>()
  const { chosenTemplate, setChosenTemplate } = useScrivanaOverlayContext()
  const begin = useTemplate()
  const { canCreate } = useDocumentHandlers()
  const categories = canCreate ? templateCategories : ['People']
  const found = findTemplates(search, canCreate ? category : 'People')
  const chosen = found.find(({ id }) => id === chosenTemplate) ?? found[0]
  const take = async () => {
    if (!chosen) return
    await begin(chosen)
    onClose()
  }
  return (
    <Dialog open={open} onOpenChange={onClose} size="xl" title="Templates">
      <div className="flex h-[70vh] min-h-0 border-t">
        <div className="flex w-80 shrink-0 flex-col gap-3 border-r pt-3">
          <div className="flex flex-col gap-2.5 px-3">
            <SearchField
              autoFocus
              label="Search templates..."
              value={search}
              onValueChange={setSearch}
              className="w-full"
            />
            <CategoryBadges categories={categories} value={category} onChange={setCategory} />
          </div>
          <div className="min-h-0 flex-1 overflow-y-auto px-1.5 pb-3">
            {found.length === 0 && (
              <EmptyHint icon={LayoutTemplate} title="No templates found" hint="Try other words." />
            )}
            {found.map((template) => (
              <button
                key={template.id}
                type="button"
                aria-pressed={template === chosen}
                onClick={() => setChosenTemplate(template.id)}
                onDoubleClick={take}
                className={cn(
                  'flex w-full gap-2.5 rounded-md px-2 py-2 text-left',
                  template === chosen ? 'bg-primary-tint' : 'hover:bg-accent',
                )}
              >
                <span aria-hidden className="text-lg leading-5">
                  {template.icon}
                </span>
                <span className="min-w-0">
                  <span className="block truncate font-medium">{template.title}</span>
                  <span className="line-clamp-2 text-muted-foreground text-xs">
                    {template.description}
                  </span>
                </span>
              </button>
            ))}
          </div>
        </div>
        <ScrollArea className="min-w-0 flex-1 bg-muted/60">
          {chosen && (
            <article
              key={chosen.id}
              aria-label={`Preview of ${chosen.title}`}
              className="mx-auto my-5 max-w-2xl bg-card px-10 py-9 shadow-raised"
            >
              <RichText content={chosen.content} views={readerViews} />
            </article>
          )}
        </ScrollArea>
      </div>
      <DialogFooter className="border-t">
        <DialogClose>Cancel</DialogClose>
        <Button disabled={!chosen} onClick={take}>
          Use Template
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
