/*
 * Lists the form templates behind a search and a category filter, previews one in a dialog and
 * turns it into a form. Search, category and the chosen template are local state, and the visible
 * list is worked out from them on each render. Clicking a card sets the chosen template, which
 * opens the dialog; its button creates the form and opens it. When the frame's detail is
 * “describe”, the form generator is shown in place of all this.
 */
import { Plus, SearchX, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { typeLabel, typeWords } from '#lib/forms/questionTypes.ts'
import { matchesSearch } from '#lib/text.ts'
import { TypeTile } from '../parts/TypeTile.tsx'
import { useForms } from '../records/forms.ts'
import { FormGenerator } from './FormGenerator.tsx'
import { FeaturedTemplateCard, TemplateCard } from './TemplateCard.tsx'
import { type FormTemplate, questionsOf, templates } from './templates.ts'

/**
 * Worked out once, when the module loads, as the templates are constant. The Set drops repeats, so
 * eleven templates give six categories: contact, events, feedback, health, people and sales.
 */
const categories = [...new Set(templates.map(({ category }) => category))].sort()

/** Ways to begin a form other than with an empty page. */
export default function TemplatesView() {
  const { open, detail } = useFrame()
  const { createForm } = useForms()
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('all')
  // Undefined means that no preview is open. It holds the template object itself, so the cards
  // find out by identity whether they are the chosen one.
  const [chosen, setChosen] = useState<FormTemplate>()
  // This return has to stay below the hooks. React needs the same hooks in the same order on each
  // render, and the detail can change while the view is mounted.
  if (detail === 'describe') return <FormGenerator />

  const take = (template: FormTemplate) => {
    const { name, description } = template
    // The form is created first because its path needs the value that createForm returns.
    // questionsOf makes new questions and clones their settings, so editing the form can't change
    // the shared template. The cast to never turns off type checking for the questions, so a
    // change in their shape won't show up here.
    open(
      `forms/${createForm({ title: name, description, questions: questionsOf(template) as never })}`,
    )
  }
  // The order in templates.ts decides which one is featured: moving another template to the top
  // features that one.
  const [featured] = templates
  const isNarrowed = search !== '' || category !== 'all'
  // Without a filter the featured template is left out, as it has its own card above the grid.
  // Once a search or category is set that card disappears, so the template has to be allowed back
  // in or it could not be found.
  const shown = templates.filter(
    (template) =>
      (category === 'all' || template.category === category) &&
      (isNarrowed || template !== featured) &&
      matchesSearch(search, [template.name, template.description, ...template.tags]),
  )
  // The dialog is mounted only while a template is chosen, and it is open from the start. A change
  // of its open state can therefore only mean closing, which is why the handler ignores the value
  // and clears the choice.
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search templates" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Category"
          value={category}
          onValueChange={setCategory}
          options={[
            { value: 'all', label: 'All categories' },
            ...categories.map((value) => ({ value, label: typeWords(value) })),
          ]}
          className="w-40"
        />
        <Button variant="outline" className="ml-auto" onClick={() => open('templates/describe')}>
          <Sparkles aria-hidden /> Describe a form
        </Button>
      </Toolbar>
      {!isNarrowed && featured && (
        <FeaturedTemplateCard
          template={featured}
          isChosen={chosen === featured}
          onPreview={() => setChosen(featured)}
        />
      )}
      {shown.length === 0 ? (
        <EmptyState icon={SearchX} title="No templates found" />
      ) : (
        <ul className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3">
          {shown.map((template) => (
            <li key={template.id}>
              <TemplateCard
                template={template}
                isChosen={chosen === template}
                onPreview={() => setChosen(template)}
              />
            </li>
          ))}
        </ul>
      )}
      {chosen && (
        <Dialog
          open
          isLive
          size="md"
          onOpenChange={() => setChosen(undefined)}
          title={chosen.name}
          description={chosen.description}
        >
          <DialogBody>
            <ol className="flex flex-col gap-2">
              {chosen.questions.map(([type, title, more], i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a template never changes.
                <li key={i} className="flex items-start gap-3">
                  <TypeTile type={type} />
                  <span className="min-w-0 flex-1">
                    <span className="block">{title}</span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {more?.options?.join(' · ') ?? typeLabel(type)}
                    </span>
                  </span>
                </li>
              ))}
            </ol>
          </DialogBody>
          <DialogFooter>
            <Button onClick={() => take(chosen)}>
              <Plus aria-hidden /> Use this template
            </Button>
          </DialogFooter>
        </Dialog>
      )}
    </Page>
  )
}
