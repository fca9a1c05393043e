/*
 * Shows the organization's templates as cards and lets its admins add, delete and use them; others
 * see the cards without these actions. Reading, adding and removing all go through
 * templateRecords, and the page keeps no copy of the list itself. Using a template creates an
 * objective in the selected cycle, or in none when no cycle is selected. TemplateDialog gathers
 * the fields of a new template and stores the future objective's texts inside it.
 */
import { LayoutTemplate, Plus, Trash } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import {
  createObjectiveFromTemplate,
  type GoalTemplate,
  templateRecords,
} from '../records/goals.ts'
import { useGoalPlace } from './useGoalPlace.ts'

/** Objectives to begin with. */
export default function GoalTemplates() {
  const { state, selectedCycle } = useGoalPlace()
  const { organization, isOrgAdmin } = state
  // The organization may be missing at first. A hook cannot be skipped on some renders, so it is
  // called with an undefined id instead.
  const { query } = templateRecords.useList(organization?.id)
  // The dialog is mounted only while this is true and the organization is there, so it starts with
  // fresh fields each time it opens.
  const [isAdding, setAdding] = useState(false)
  // Asks with the name, which people recognize, but deletes by id, since nothing here keeps two
  // templates from sharing a name. Nothing is removed unless the answer is yes.
  const remove = async ({ id, name }: GoalTemplate) => {
    const agreed = await confirm({
      title: `Delete the template “${name}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await templateRecords.remove(id)
  }
  return (
    <>
      {isOrgAdmin && (
        <Toolbar>
          <Button className="ml-auto" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New template
          </Button>
        </Toolbar>
      )}
      <QueryView
        query={query}
        failure="The templates could not be loaded."
        empty={<EmptyState icon={LayoutTemplate} title="No templates" />}
      >
        {(templates) => (
          <div className="grid grid-cols-1 gap-3 sm:grid-cols-2 xl:grid-cols-3">
            {templates.map((template) => (
              <Card key={template.id} className="flex flex-col gap-3">
                <div className="flex flex-1 items-start gap-3">
                  <span className="text-2xl">{template.icon}</span>
                  <div className="min-w-0 flex-1">
                    <p className="font-medium">{template.name}</p>
                    <p className="text-muted-foreground">{template.description}</p>
                  </div>
                </div>
                <div className="flex items-center gap-2">
                  <Badge className="capitalize">{template.category}</Badge>
                  {isOrgAdmin && (
                    <>
                      <IconButton
                        icon={Trash}
                        size="icon-sm"
                        label={`Delete ${template.name}`}
                        className="ml-auto"
                        onClick={() => remove(template)}
                      />
                      <Button
                        variant="outline"
                        size="sm"
                        onClick={() =>
                          createObjectiveFromTemplate(template, selectedCycle?.id ?? null)
                        }
                      >
                        Use
                      </Button>
                    </>
                  )}
                </div>
              </Card>
            ))}
          </div>
        )}
      </QueryView>
      {isAdding && organization && (
        <TemplateDialog organizationId={organization.id} onClose={() => setAdding(false)} />
      )}
    </>
  )
}

function TemplateDialog({
  organizationId,
  onClose,
}: {
  organizationId: string
  onClose: () => void
}) {
  const [name, setName] = useState('')
  // A category cleared to blanks falls back to this same word on saving, so a template added here
  // always has one.
  const [category, setCategory] = useState('general')
  // Stays empty until something is typed; the 🎯 in the field is only a placeholder, and saving
  // puts it in for a blank icon. The field's limit of 4 counts UTF-16 units, as HTML does, and 🎯
  // alone takes two of them.
  const [icon, setIcon] = useState('')
  const [title, setTitle] = useState('')
  // Used twice on saving: as the description on the template's card and as that of the objective
  // it describes.
  const [about, setAbout] = useState('')
  return (
    <FormDialog
      isAdaptive
      title="New template"
      submitLabel="Create"
      canSubmit={name.trim() !== '' && title.trim() !== ''}
      onSubmit={async () => {
        // These keys are stored with each template. Renaming one here would leave the templates
        // saved earlier with the former name, so whatever reads them would have to know both.
        const data = { objective_title: title.trim(), objective_description: about.trim() || null }
        // Blank fields are replaced with || and not ??, because trimming leaves an empty string,
        // which ?? would keep. Name and objective title need no fallback: canSubmit applies the
        // same trim and holds the form back while either is blank. The cast to Json only satisfies
        // the type and changes nothing in the data.
        await templateRecords.add({
          organization_id: organizationId,
          name: name.trim(),
          description: about.trim() || null,
          category: category.trim() || 'general',
          icon: icon.trim() || '🎯',
          template_data: data as Json,
        })
      }}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input name="name" value={name} onValueChange={setName} />
      </Field>
      <Field label="Category">
        <Input value={category} onValueChange={setCategory} />
      </Field>
      <Field label="Objective" name="title" className="col-span-2">
        <Input name="title" value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea value={about} onChange={(event) => setAbout(event.target.value)} />
      </Field>
      <Field label="Icon" optional>
        <Input maxLength={4} placeholder="🎯" value={icon} onValueChange={setIcon} />
      </Field>
    </FormDialog>
  )
}
