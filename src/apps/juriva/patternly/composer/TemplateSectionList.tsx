/*
 * Lists the sections as cards that can be reordered, and turns what happens in a card into a new
 * list for the parent. The sections belong to the parent; the only state here is which card is
 * open. Edits go through one function that merges the change and works out the section's variables
 * again, while a new order goes to onChange directly.
 */
import { FileText } from 'lucide-react'
import { useState } from 'react'
import { SortableList } from '#core/ui/SortableList.tsx'
import { type TemplateSection, variablesIn } from '#lib/templates/sections.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { SectionCard, type Writer } from './SectionCard.tsx'

interface TemplateSectionListProps {
  sections: readonly TemplateSection[]
  onChange: (sections: TemplateSection[]) => void
  onRemove: (section: TemplateSection) => void
  registry: VariableRegistry
  /** Colleagues by the section in which they are. */
  sectionLocks: ReadonlyMap<string | null, readonly Writer[]>
  commentCounts: ReadonlyMap<string, number>
  /**
   * Null says that the user is in no section any more.
   */
  onFocusSection: (id: string | null) => void
  /** Somebody wrote in a section, or gave it another title. */
  onEditSection: (id: string) => void
  onOpenSectionComments: (id: string) => void
  onDraftSection?: (section: TemplateSection) => void
}

export function TemplateSectionList({
  sections,
  onChange,
  onRemove,
  registry,
  sectionLocks,
  commentCounts,
  onFocusSection,
  onEditSection,
  onOpenSectionComments,
  onDraftSection,
}: TemplateSectionListProps) {
  // One id, so at most one card holds an editor. Leaving a card doesn't clear it: the card stays
  // open until another one is entered.
  const [openId, setOpenId] = useState<string>()
  if (sections.length === 0) {
    return (
      <div className="flex flex-col items-center gap-3 rounded-lg border border-dashed px-6 py-12 text-center text-muted-foreground">
        <FileText aria-hidden className="size-6" />
        No sections yet. Insert clauses from the library or click "+ Section" to start.
      </div>
    )
  }
  // Called for each change of a title or a body, so onEditSection hears of every one of them, not
  // once per visit.
  const edit = (id: string, changed: Partial<TemplateSection>) => {
    onEditSection(id)
    onChange(
      sections.map((section) => {
        // The other sections stay the same objects, which lets whoever compares by identity see
        // that they haven't changed.
        if (section.id !== id) return section
        const next = { ...section, ...changed }
        // Taken from the merged section. Taken from the old one, the variables would lag one edit
        // behind the text.
        return { ...next, variables: variablesIn(next) }
      }),
    )
  }
  return (
    <SortableList
      items={sections}
      itemId={({ id }) => id}
      itemName={({ title }) => title || 'Untitled section'}
      onReorder={onChange}
      className="gap-3"
    >
      {(section, handle) => (
        <SectionCard
          section={section}
          handle={handle}
          registry={registry}
          others={sectionLocks.get(section.id) ?? []}
          commentCount={commentCounts.get(section.id) ?? 0}
          isOpen={openId === section.id}
          onFocus={() => {
            // Opening the card is local, while the next call tells the parent where the user is.
            // Both run again when the focus goes from the title to the body, so the parent may
            // hear the same id twice.
            setOpenId(section.id)
            onFocusSection(section.id)
          }}
          onLeave={() => onFocusSection(null)}
          onChange={(changed) => edit(section.id, changed)}
          onRemove={() => onRemove(section)}
          onComments={() => onOpenSectionComments(section.id)}
          onDraft={onDraftSection && (() => onDraftSection(section))}
        />
      )}
    </SortableList>
  )
}
