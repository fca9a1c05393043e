/*
 * Shows the workspace's own templates page by page and the standard ones below, both narrowed by
 * the same search and category. The own ones are narrowed by the query, the standard ones here in
 * memory. Buttons and menu commands mostly just set which dialog is open, and the end of the
 * component renders the dialog that fits. Copying and deleting go straight to the records. Those
 * who can't edit get the cards without commands.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Copy,
  FileOutput,
  LayoutTemplate,
  ListPlus,
  Pencil,
  Plus,
  SearchX,
  Sparkles,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { matchesSearch } from '#lib/text.ts'
import { GenerateDialog } from '../generate/GenerateDialog.tsx'
import { categoryOptions } from '../parts/choices.ts'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { copyTemplate, standardTemplates, type Template, templates } from '../records/templates.ts'
import { RunDialog } from '../runs/RunDialog.tsx'
import { DraftDialog } from './DraftDialog.tsx'
import { TemplateCard } from './TemplateCard.tsx'
import { TemplateDialog } from './TemplateDialog.tsx'

/**
 * As many equal columns as fit, each at least 18rem wide. In a 40rem container two fit, with their
 * gap 36.75rem, and a third doesn't. The inner min() lets a column shrink to the container where
 * that is narrower than 18rem, instead of sticking out.
 */
export const cardGrid =
  'grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3'

/**
 * Ties a template to the dialogs that can't do without one, so checking the dialog's name is
 * enough for the compiler to know that template is there.
 */
type Open =
  { dialog: 'new' | 'draft' } | { dialog: 'edit' | 'generate' | 'run'; template: Template }

/** The workspace's templates, and below them those that come with the app. */
export default function TemplateList({ onOpen }: LibraryTabProps) {
  const { workspaceId, canEdit } = usePatternly()
  const hasAi = useAiReady()
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('any')
  // Both lists are narrowed by the settled text; the raw text drives the field itself and
  // isNarrowed.
  const settled = useSettled(search)
  // Memoized so that usePages gets the same object until text or category changes, and not a new
  // one when, say, a dialog opens. The value any stands for no category and must not reach the
  // query as one.
  const wish = useMemo(
    () => ({
      search: { text: settled, columns: ['title', 'summary', 'description'] },
      only: category === 'any' ? {} : { category_id: category },
    }),
    [settled, category],
  )
  const { query, readOn } = templates.usePages(workspaceId, wish)
  // Empty until loaded, which hides the whole section of standard templates rather than showing it
  // without cards.
  const { data: standard = [] } = useQuery(standardTemplates)
  const [open, setOpen] = useState<Open>()
  const close = () => setOpen(undefined)
  // Decides what an empty list says: that nothing matched, or that there are no own templates yet,
  // with an offer to write one.
  const isNarrowed = Boolean(search) || category !== 'any'
  // Looks at title and summary, whereas the search for own templates also covers the description.
  // So a word that stands only in a description finds an own template but not a standard one.
  const offered = standard.filter(
    ({ title, summary, category_id }) =>
      matchesSearch(settled, [title, summary ?? '']) &&
      (category === 'any' || category_id === category),
  )

  // One object serves the shortcut, the toolbar's button and the empty state, so they share a
  // label and a condition. It asks for a workspace because the dialog isn't rendered without one.
  const add: Command = {
    id: 'template.add',
    label: 'New template',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit && Boolean(workspaceId),
    run: () => setOpen({ dialog: 'new' }),
  }
  useCommands([add])

  // A standard template gets the two commands that make documents; details, duplicating and
  // deleting are for the workspace's own. Ids carry the template's id, since the same commands
  // exist on many cards.
  const commandsOf = (template: Template): Command[] => [
    {
      id: `template.generate.${template.id}`,
      label: 'Generate a document',
      icon: FileOutput,
      run: () => setOpen({ dialog: 'generate', template }),
    },
    {
      id: `template.run.${template.id}`,
      label: 'Generate from a list…',
      icon: ListPlus,
      run: () => setOpen({ dialog: 'run', template }),
    },
    ...(template.is_standard
      ? []
      : [
          {
            id: `template.edit.${template.id}`,
            label: 'Details',
            icon: Pencil,
            run: () => setOpen({ dialog: 'edit', template }),
          },
          {
            id: `template.copy.${template.id}`,
            label: 'Duplicate',
            icon: Copy,
            // The new id isn't used, so the list stays open, unlike after “Take over”, which goes
            // on to the copy.
            run: () => copyTemplate(template.id, workspaceId ?? '', 'Template duplicated'),
          },
          {
            id: `template.delete.${template.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: () => deleteTemplate(template),
          },
        ]),
  ]

  return (
    <>
      <Toolbar>
        <SearchField label="Search templates" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Category"
          className="w-52"
          value={category}
          onValueChange={setCategory}
          options={[{ value: 'any', label: 'All categories' }, ...categoryOptions]}
        />
        {canEdit && (
          <div className="ml-auto flex flex-wrap gap-2">
            {hasAi && (
              <Button variant="outline" onClick={() => setOpen({ dialog: 'draft' })}>
                <Sparkles aria-hidden /> Draft with AI
              </Button>
            )}
            <CommandButton command={add} variant="default" />
          </div>
        )}
      </Toolbar>
      <QueryView
        query={query}
        failure="The templates could not be loaded."
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No templates found" />
          ) : (
            <EmptyState
              isSecondOffer
              icon={LayoutTemplate}
              title="No templates of your own yet"
              description="Write one, or take over a standard template and make it yours."
              command={add}
            />
          )
        }
      >
        {(rows) => (
          <ul className={cardGrid}>
            {rows.map((template) => (
              <li key={template.id}>
                <TemplateCard
                  template={template}
                  onOpen={() => onOpen(template.id)}
                  commands={canEdit ? commandsOf(template) : []}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {readOn && (
        <Button variant="outline" size="sm" className="self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {offered.length > 0 && (
        <Section
          title="Standard templates"
          description="Use them as they are, or take one over to change it. Have a lawyer look at what matters to you."
        >
          <ul className={cardGrid}>
            {offered.map((template) => (
              <li key={template.id}>
                <TemplateCard
                  template={template}
                  onOpen={() => onOpen(template.id)}
                  commands={canEdit ? commandsOf(template) : []}
                >
                  {canEdit && workspaceId && (
                    <Button
                      size="sm"
                      variant="outline"
                      onClick={async () => {
                        const success = 'Template installed in your workspace'
                        // Opens the workspace's copy and not the standard template, so the copy
                        // has to be finished first. If it fails, nothing is opened.
                        onOpen(await copyTemplate(template.id, workspaceId, success))
                      }}
                    >
                      Take over
                    </Button>
                  )}
                </TemplateCard>
              </li>
            ))}
          </ul>
        </Section>
      )}
      {open?.dialog === 'new' && workspaceId && (
        <TemplateDialog workspaceId={workspaceId} onAdded={onOpen} onClose={close} />
      )}
      {open?.dialog === 'draft' && workspaceId && (
        <DraftDialog workspaceId={workspaceId} onAdded={onOpen} onClose={close} />
      )}
      {open?.dialog === 'edit' && workspaceId && (
        <TemplateDialog workspaceId={workspaceId} template={open.template} onClose={close} />
      )}
      {open?.dialog === 'generate' && <GenerateDialog template={open.template} onClose={close} />}
      {open?.dialog === 'run' && <RunDialog template={open.template} onClose={close} />}
    </>
  )
}

/**
 * Asks first and tells the caller how it ended: true after the template was removed, false when
 * the question was declined. It needs no more than id and title, so a caller without the full row
 * can use it too.
 */
export async function deleteTemplate({ id, title }: Pick<Template, 'id' | 'title'>) {
  const isSure = await confirm({
    title: `Delete “${title}”?`,
    description:
      'Its versions, comments and public links go with it. Documents that were made of it stay.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  // Awaited so that true is not returned before the removal is done; a failure rejects instead of
  // returning.
  if (isSure) await templates.remove(id)
  return isSure
}
