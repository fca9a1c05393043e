import { FileText, LayoutTemplate, Pencil, Plus, Settings2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readList } from '#lib/read.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { type SigningTemplate, useInksealTemplates } from '../records/templates.ts'
import { createDocumentFromTemplate } from './createDocumentFromTemplate.ts'
import { EditTemplateDialog } from './EditTemplateDialog.tsx'
import { NewTemplateDialog } from './NewTemplateDialog.tsx'
import {
  categoryOptions,
  readVariables,
  signerRolesOf,
  TEMPLATE_CATEGORIES,
  type VariableValues,
} from './templateRecord.ts'
import { UseTemplateDialog } from './UseTemplateDialog.tsx'
import type { VariableUse } from './variableAnalytics.ts'

/** What is made once and signed by many. */
export default function InksealTemplateList() {
  const { currentWorkspace } = useWorkspace()
  const { query, deleteTemplate } = useInksealTemplates(currentWorkspace?.id)
  const { editFields, editTemplate } = useAgreementPlaces()
  const [category, setCategory] = useState('all')
  const [search, setSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  const [edited, setEdited] = useState<SigningTemplate>()
  const [used, setUsed] = useState<SigningTemplate>()

  const create = async (
    template: SigningTemplate,
    values?: VariableValues,
    filling?: Omit<VariableUse, 'values'>,
  ) => {
    try {
      const id = await createDocumentFromTemplate(template, values, filling)
      toast.success(`Document created from "${template.name}"`, {
        description: 'Opening field editor…',
      })
      editFields(id)
    } catch (error) {
      toast.error('Failed to create from template', {
        description: messageOf(error) || 'An unexpected error occurred',
      })
    }
  }
  const remove = async ({ id, name }: SigningTemplate) => {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      description: 'Agreements that were made from it stay.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await deleteTemplate(id)
  }

  return (
    <>
      <Toolbar>
        <SearchField value={search} onValueChange={setSearch} label="Search templates" />
        <Select
          aria-label="Category"
          className="w-44"
          value={category}
          options={[{ value: 'all', label: TEMPLATE_CATEGORIES[0].label }, ...categoryOptions]}
          onValueChange={setCategory}
        />
        <Button variant="outline" className="ml-auto" onClick={() => setAdding(true)}>
          <Plus aria-hidden /> New template
        </Button>
      </Toolbar>
      <QueryView
        query={query}
        failure="The templates could not be loaded."
        empty={
          <EmptyState
            icon={LayoutTemplate}
            title="No templates yet"
            description="Place the fields of a contract once, then send it to as many people as you like."
            actionLabel="New template"
            onAction={() => setAdding(true)}
          />
        }
      >
        {(templates) => {
          const shown = templates.filter(
            (each) =>
              (category === 'all' || each.category === category) &&
              matchesSearch(search, [each.name, each.description]),
          )
          if (shown.length === 0) {
            return <p className="text-muted-foreground">No templates found.</p>
          }
          return (
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-4">
              {shown.map((template) => (
                <li key={template.id}>
                  <Card className="flex h-full flex-col gap-3">
                    <div className="flex items-start gap-3">
                      <span className="grid size-9 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
                        <FileText aria-hidden className="size-4.5" />
                      </span>
                      <div className="min-w-0 flex-1">
                        <h2 className="truncate font-semibold">{template.name}</h2>
                        <p className="line-clamp-2 text-muted-foreground">
                          {template.description || 'No description'}
                        </p>
                      </div>
                    </div>
                    <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-muted-foreground text-xs">
                      <Badge>
                        {categoryOptions.find(({ value }) => value === template.category)?.label}
                      </Badge>
                      <span>{plural(readList(template.fields_config).length, 'field')}</span>
                      <span>· {plural(signerRolesOf(template).length, 'signer')}</span>
                      <span>· Used {template.usage_count}×</span>
                    </div>
                    <div className="mt-auto flex items-center gap-1">
                      <Button
                        size="sm"
                        className="mr-auto"
                        onClick={() =>
                          readVariables(template.variables).length > 0
                            ? setUsed(template)
                            : create(template)
                        }
                      >
                        Use
                      </Button>
                      <IconButton
                        icon={Pencil}
                        size="icon-sm"
                        label={`Fields of ${template.name}`}
                        onClick={() => editTemplate(template.id)}
                      />
                      <IconButton
                        icon={Settings2}
                        size="icon-sm"
                        label={`Settings of ${template.name}`}
                        onClick={() => setEdited(template)}
                      />
                      <IconButton
                        icon={Trash2}
                        size="icon-sm"
                        label={`Delete ${template.name}`}
                        onClick={() => remove(template)}
                      />
                    </div>
                  </Card>
                </li>
              ))}
            </ul>
          )
        }}
      </QueryView>
      {isAdding && currentWorkspace && (
        <NewTemplateDialog
          workspaceId={currentWorkspace.id}
          onAdded={editTemplate}
          onClose={() => setAdding(false)}
        />
      )}
      {edited && <EditTemplateDialog template={edited} onClose={() => setEdited(undefined)} />}
      {used && (
        <UseTemplateDialog
          template={used}
          onCreate={(values, filling) => create(used, values, filling)}
          onClose={() => setUsed(undefined)}
        />
      )}
    </>
  )
}
