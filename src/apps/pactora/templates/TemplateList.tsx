/*
 * Shows the workspace's templates with a search, a category filter and a choice of layout, and
 * below them the ready-made ones that can be taken over. The loaded rows are filtered during
 * render and handed to QueryView in place of the query's own data, so loading and failure still
 * come from the query. One piece of state decides which dialog is mounted. Creating, taking over
 * and opening all end at the address of a single template, which TemplatesView answers with the
 * editor.
 */
import { useQuery } from '@tanstack/react-query'
import { FolderPlus, LayoutGrid, LayoutTemplate, List, Plus, SearchX } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Page, Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readOneOf } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { typeLabel } from '../parts/looks.tsx'
import { TypeIcon } from '../parts/TypeIcon.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { type ReadyTemplate, readyTemplates } from '../ready/readyTemplates.ts'
import { templateCategories, templates } from '../records/templates.ts'
import { useContractSettings } from '../settings/useContractSettings.ts'
import { CategoryDialog } from './CategoryDialog.tsx'
import { CreateTemplateDialog } from './CreateTemplateDialog.tsx'
import { TemplateCard, TemplateRow } from './TemplateCard.tsx'
import { createTemplate } from './templateActions.ts'
import { templateCommands } from './templateCommands.ts'

/**
 * Columns are at least 17rem wide and share what is left; the inner min keeps a column from
 * outgrowing a container narrower than that. In 60rem with gaps of 0.75rem, three columns need
 * 52.5rem and four would need 70.25rem, so there are three of 19.5rem each. With auto-fill, empty
 * columns keep their place and a lone card does not stretch across the row.
 */
const grid = 'grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3'

export function TemplateList() {
  const { workspaceId, canEdit, isAdmin } = usePactora()
  const { getSetting } = useContractSettings()
  // Admins may write whatever the setting says. Others need canEdit, and lose the right only when
  // the setting is exactly true, so a setting that was never made restricts nobody.
  const mayWrite = isAdmin || (canEdit && getSetting('perm.restrictTemplateEditing') !== true)
  const { open } = useFrame()
  const { query } = templates.useList(workspaceId)
  const { rows: categories } = templateCategories.useList(workspaceId)
  // Defaults to an empty list, so the ready-made section stays away until its own query has data,
  // and the workspace's templates do not wait for it.
  const { data: ready = [] } = useQuery(readyTemplates)
  const [search, setSearch] = useState('')
  // What was stored is checked against the two known layouts before use, with the grid as the
  // fallback.
  const [layout, setLayout] = useStoredValue('pactora-templates', (stored) =>
    readOneOf(stored, ['grid', 'list'], 'grid'),
  )
  // Works because both components take the same props. Changing the layout changes the component
  // type, so React mounts the items afresh.
  const Item = layout === 'grid' ? TemplateCard : TemplateRow
  const [category, setCategory] = useState('')
  // A single value for both dialogs means that they can't be open together; undefined means that
  // neither is.
  const [dialog, setDialog] = useState<'template' | 'category'>()
  // Gives undefined for a null id and for one that is not in the list, as while the categories are
  // still loading. The cards then leave the category out.
  const categoryOf = (id: string | null) => categories.find((each) => each.id === id)?.name

  // One command serves the registered commands, the toolbar button and the empty state, so label
  // and availability are the same in all three. It is rebuilt on each render and follows the
  // current rights and workspace.
  const add: Command = {
    id: 'template.add',
    label: 'Create Template',
    icon: Plus,
    available: mayWrite && Boolean(workspaceId),
    run: () => setDialog('template'),
  }
  useCommands([add])
  // A template has to pass both tests, and while no category is chosen the first lets each one
  // through. The search looks at the type's label and the category's name, not at the stored
  // values, so people find what they read on the card. Before the data is there the result stays
  // undefined and is not mistaken for an empty list.
  const shown = query.data?.filter(
    (template) =>
      (!category || template.category_id === category) &&
      matchesSearch(search, [
        template.name,
        template.description,
        typeLabel(template.contract_type),
        categoryOf(template.category_id),
      ]),
  )
  // Built from all loaded templates, not from the filtered ones, or a search would bring back
  // ready-made templates that the workspace already has.
  const own = new Set(query.data?.map(({ name }) => name))
  // A ready-made template is held back while one of the workspace's own has exactly its title as
  // name. Taking it over stores it under that title, so it drops out here once the list is up to
  // date, and it returns if the copy is renamed. The category filter has no effect on this list.
  const offered = ready.filter(
    ({ title, description }) => !own.has(title) && matchesSearch(search, [title, description]),
  )
  // The empty state has two cases: if templates are loaded but none is shown, the filters hid
  // them, and only otherwise is creating a first one offered. Both dialogs also wait for a
  // workspace id, as they can't store anything without it.
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search templates" value={search} onValueChange={setSearch} />
        {categories.length > 0 && (
          <Select
            aria-label="Category"
            className="w-44"
            value={category}
            onValueChange={setCategory}
            options={[
              { value: '', label: 'Any category' },
              ...categories.map(({ id, name, icon }) => ({
                value: id,
                label: [icon, name].filter(Boolean).join(' '),
              })),
            ]}
          />
        )}
        <div className="ml-auto flex flex-wrap justify-end gap-2">
          <SegmentedControl
            label="Layout"
            value={layout}
            onValueChange={setLayout}
            options={[
              { value: 'grid', name: 'Cards', label: <LayoutGrid aria-hidden /> },
              { value: 'list', name: 'List', label: <List aria-hidden /> },
            ]}
          />
          {mayWrite && (
            <>
              <Button variant="outline" onClick={() => setDialog('category')}>
                <FolderPlus aria-hidden /> New category
              </Button>
              <CommandButton command={add} variant="default" />
            </>
          )}
        </div>
      </Toolbar>
      <QueryView
        query={{ ...query, data: shown }}
        failure="The templates could not be loaded."
        empty={
          query.data?.length ? (
            <EmptyState icon={SearchX} title="No templates found" />
          ) : (
            <EmptyState
              isSecondOffer
              icon={LayoutTemplate}
              title="No templates yet"
              description="Create reusable contract templates to speed up your contract creation process."
              command={add}
            />
          )
        }
      >
        {(rows) => (
          <ul
            className={
              layout === 'grid'
                ? grid
                : 'shrink-0 divide-y overflow-hidden rounded-lg border bg-card'
            }
          >
            {rows.map((template) => (
              <li key={template.id}>
                <Item
                  template={template}
                  category={categoryOf(template.category_id)}
                  onOpen={() => open(`templates/${template.id}`)}
                  commands={
                    mayWrite
                      ? templateCommands(template, () => open(`templates/${template.id}`))
                      : []
                  }
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {offered.length > 0 && (
        <Section
          title="Ready-made"
          description="The wizard offers them as they are. Take one over to make it your own."
        >
          <ul className={grid}>
            {offered.map((template) => (
              <ReadyCard
                key={template.id}
                template={template}
                onTake={
                  mayWrite && workspaceId
                    ? async () => {
                        // The copy starts with no category. The cast on the content changes only
                        // its type and converts nothing at run time.
                        const made = await createTemplate(
                          {
                            workspace_id: workspaceId,
                            name: template.title,
                            description: template.description,
                            contract_type: template.type,
                            category_id: null,
                          },
                          template.content as unknown as Json,
                        )
                        // Has to come after the await, as the id exists only once the database has
                        // made the template.
                        open(`templates/${made.id}`)
                      }
                    : undefined
                }
              />
            ))}
          </ul>
        </Section>
      )}
      {dialog === 'template' && workspaceId && (
        <CreateTemplateDialog
          workspaceId={workspaceId}
          categories={categories}
          onCreated={(id) => open(`templates/${id}`)}
          onClose={() => setDialog(undefined)}
        />
      )}
      {dialog === 'category' && workspaceId && (
        <CategoryDialog workspaceId={workspaceId} onClose={() => setDialog(undefined)} />
      )}
    </Page>
  )
}

interface ReadyCardProps {
  template: ReadyTemplate
  /**
   * Undefined when the person may not write or there is no workspace yet; the card then shows no
   * button.
   */
  onTake: (() => Promise<unknown>) | undefined
}

/**
 * A component of its own so that each card has its own busy state, and taking one over does not
 * mark the buttons of the others.
 */
function ReadyCard({ template: { title, description, type }, onTake }: ReadyCardProps) {
  const [busy, run] = useBusy()
  return (
    <li className="flex flex-col gap-2 rounded-lg border border-dashed p-4">
      <div className="flex items-start gap-2.5">
        <TypeIcon type={type} className="mt-0.5" />
        <p className="min-w-0 font-medium">{title}</p>
      </div>
      <p className="line-clamp-3 text-muted-foreground">{description}</p>
      {onTake && (
        <Button
          variant="outline"
          size="sm"
          busy={busy}
          className="mt-auto self-start"
          onClick={() => run(onTake)}
        >
          Take over
        </Button>
      )}
    </li>
  )
}
