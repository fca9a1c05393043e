import { ArrowLeft, FileSearch, RotateCcw, Scale } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { builtInTemplates } from '../agreements/builtInTemplates.ts'
import type { useDocStudioStore } from '../store/useDocStudioStore.ts'
import type { StudioTemplate, TemplateCategory } from '../template.ts'
import { DraftList } from './DraftList.tsx'
import { TemplateCard } from './TemplateCard.tsx'
import { TemplateListRow } from './TemplateListRow.tsx'
import { templateCategories } from './templateCategories.ts'

interface StudioHomeProps {
  store: ReturnType<typeof useDocStudioStore>
  onClose: () => void
  onUse: (template: StudioTemplate) => void
  onOpenDraft: (id: string) => Promise<void>
  onEditTemplate: (template: StudioTemplate) => void
}

/** What has been begun, and all agreements that can be written. */
export function StudioHome({
  store,
  onClose,
  onUse,
  onOpenDraft,
  onEditTemplate,
}: StudioHomeProps) {
  const { canEdit } = useEquity()
  const [search, setSearch] = useState('')
  const { templates, hiddenBuiltIns, drafts, draftQuery, templateQuery } = store
  const found = templates.filter(({ name, description }) =>
    matchesSearch(search, [name, description]),
  )
  const foundDrafts = drafts.filter(({ title, templateName }) =>
    matchesSearch(search, [title, templateName]),
  )
  const hidden = builtInTemplates.filter(({ key }) => hiddenBuiltIns.includes(key))
  const failed = draftQuery.error ?? templateQuery.error

  const duplicate = async ({ key }: StudioTemplate) => {
    const copy = await store.duplicateTemplate(key)
    if (copy) onEditTemplate(copy)
  }
  const remove = async ({ key, name, isCustom }: StudioTemplate) => {
    if (!isCustom) return store.hideBuiltIn(key)
    const isSure = await confirm({
      title: `Delete the template “${name}”?`,
      description: 'Documents that were made with it stay.',
      confirmLabel: 'Delete template',
      destructive: true,
    })
    if (isSure) await store.deleteTemplate(key)
  }

  return (
    <>
      <header className="flex items-center gap-2">
        <Button variant="ghost" size="sm" onClick={onClose}>
          <ArrowLeft aria-hidden />
          Data Room
        </Button>
        <h2 className="font-semibold text-base">Contract studio</h2>
        <SearchField
          autoFocus
          label="Search agreements"
          value={search}
          onValueChange={setSearch}
          className="ml-auto"
        />
      </header>
      {failed && (
        <LoadFailure
          title="Your drafts and templates could not be loaded."
          error={failed}
          onRetry={() => Promise.all([draftQuery.refetch(), templateQuery.refetch()])}
        />
      )}
      {foundDrafts.length > 0 && (
        <Section title="Go on writing">
          <DraftList drafts={foundDrafts} onOpen={onOpenDraft} canEdit={canEdit} />
        </Section>
      )}
      {(Object.keys(templateCategories) as TemplateCategory[]).map((category) => {
        const listed = found.filter((template) => template.category === category)
        return (
          listed.length > 0 && (
            <Section key={category} title={templateCategories[category].label}>
              <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-4">
                {listed.map((template) => (
                  <TemplateCard
                    key={template.key}
                    template={template}
                    onUse={() => onUse(template)}
                    onDuplicate={canEdit ? () => duplicate(template) : undefined}
                    onEdit={
                      canEdit && template.isCustom ? () => onEditTemplate(template) : undefined
                    }
                    onDelete={canEdit ? () => remove(template) : undefined}
                  />
                ))}
              </div>
            </Section>
          )
        )
      })}
      {found.length === 0 && foundDrafts.length === 0 && (
        <EmptyState
          icon={FileSearch}
          title="No agreement is called that"
          actionLabel="Show all"
          onAction={() => setSearch('')}
        />
      )}
      {hidden.length > 0 && !search && canEdit && (
        <Section title="Hidden templates">
          <div className="divide-y rounded-lg border bg-card px-4">
            {hidden.map((template) => (
              <TemplateListRow key={template.key} template={template} isHidden>
                <Button
                  variant="outline"
                  size="sm"
                  onClick={() => store.restoreBuiltIn(template.key)}
                >
                  <RotateCcw aria-hidden />
                  Restore
                </Button>
              </TemplateListRow>
            ))}
          </div>
        </Section>
      )}
      <p className="flex items-center gap-2 text-muted-foreground text-xs">
        <Scale aria-hidden className="size-3.5 shrink-0" />
        These agreements are first drafts and no legal advice. Have your counsel review them before
        anyone signs.
      </p>
    </>
  )
}
