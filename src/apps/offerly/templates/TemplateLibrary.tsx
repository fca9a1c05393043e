/*
 * Lists the templates new sections can begin from: the workspace's own, and below them the
 * ready-made ones it hasn't got yet. Own ones can be edited, duplicated and deleted, while ready
 * ones can only be taken over, which adds them as own. `edited` decides whether the dialog is open
 * and for what. Rights are checked where a control is offered, so somebody who can't edit sees the
 * cards without actions.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, Ellipsis, LayoutTemplate, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { pageLabel } from '../parts/pages.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import {
  duplicateTemplate,
  type ReadyTemplate,
  readyTemplates,
  type Template,
  templates,
} from '../records/templates.ts'
import { TemplateDialog } from './TemplateDialog.tsx'

/**
 * Columns of at least 17rem that share what is left. In a width of 60rem with gaps of 0.75rem,
 * three fit (52.5rem) and grow to 19.5rem each. The `min(100%, …)` keeps a card from overflowing a
 * place narrower than 17rem.
 */
const grid = 'grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3'

/** Texts from which new sections begin. */
export default function TemplateLibrary() {
  const { workspaceId, canEdit } = useOfferly()
  const { query } = templates.useList(workspaceId)
  // Empty until the file is read, and also if reading fails: the ready-made part is then left out,
  // and the own templates don't depend on it.
  const { data: ready = [] } = useQuery(readyTemplates)
  // Undefined means closed, 'new' an empty form, and a template the form filled with it.
  const [edited, setEdited] = useState<Template | 'new'>()
  // One command for the toolbar, the empty state and the registered commands, so that label and
  // availability can't drift apart.
  const add: Command = {
    id: 'offerly.template.add',
    label: 'New template',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setEdited('new'),
  }
  useCommands([add])
  // Names decide what counts as taken over, compared letter by letter. Taking over "Proposal" adds
  // an own template of that name and its ready card goes; renaming or deleting the own one brings
  // the card back. Before the list has loaded the Set is empty, and every ready template passes.
  const own = new Set(query.data?.map(({ name }) => name))
  const offered = ready.filter(({ name }) => !own.has(name))

  // Built for each card, with the template's id in every command id to keep them apart. The
  // commands carry no `available` of their own: the menu that shows them is rendered only for
  // those who can edit.
  const commandsOf = (template: Template): Command[] => [
    {
      id: `offerly.template.edit.${template.id}`,
      label: 'Edit',
      icon: Pencil,
      run: () => setEdited(template),
    },
    {
      id: `offerly.template.copy.${template.id}`,
      label: 'Duplicate',
      icon: Copy,
      run: () => duplicateTemplate(template),
    },
    {
      id: `offerly.template.delete.${template.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        // Waits for the answer before anything is removed; declining ends the command here.
        const agreed = await confirm({
          title: `Delete “${template.name}”?`,
          description: 'Sections that began from it stay as they are.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await templates.remove(template.id)
      },
    },
  ]

  // The ready-made part stands outside `QueryView`, so it shows whatever state the own list is in.
  // The dialog is mounted only while `edited` is set, which gives it fresh fields at each opening.
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">New sections can begin from these texts.</p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <QueryView
        query={query}
        failure="The templates could not be loaded."
        empty={
          <EmptyState
            isSecondOffer
            icon={LayoutTemplate}
            title="No templates of your own yet"
            description="Write one, or save a section that worked well as a template."
            command={add}
          />
        }
      >
        {(rows) => (
          <ul className={grid}>
            {rows.map((template) => (
              <li key={template.id}>
                <Card className="flex h-full flex-col gap-2">
                  <div className="flex items-start gap-2">
                    <p dir="auto" className="min-w-0 flex-1 font-medium">
                      {template.name}
                    </p>
                    {canEdit && (
                      <DropdownMenu
                        align="end"
                        trigger={
                          <IconButton
                            icon={Ellipsis}
                            size="icon-sm"
                            label={`Actions for ${template.name}`}
                          />
                        }
                      >
                        {commandsOf(template).map((command) => (
                          <CommandItem key={command.id} command={command} />
                        ))}
                      </DropdownMenu>
                    )}
                  </div>
                  {template.description && (
                    <p className="line-clamp-3 text-muted-foreground">{template.description}</p>
                  )}
                  <Badge className="mt-auto self-start">{pageLabel(template.type)}</Badge>
                </Card>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {offered.length > 0 && (
        <Section
          title="Ready-made"
          description="New sections can begin from them as they are. Take one over to make it your own."
        >
          <ul className={grid}>
            {offered.map((template) => (
              <ReadyCard
                key={template.name}
                template={template}
                onTake={
                  canEdit && workspaceId
                    ? () => templates.add({ workspace_id: workspaceId, ...template })
                    : undefined
                }
              />
            ))}
          </ul>
        </Section>
      )}
      {edited && workspaceId && (
        <TemplateDialog
          workspaceId={workspaceId}
          template={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

interface ReadyCardProps {
  template: ReadyTemplate
  /**
   * Undefined where the user can't edit or no workspace is known; the card then has no button.
   */
  onTake: (() => Promise<unknown>) | undefined
}

function ReadyCard({ template: { name, description, type }, onTake }: ReadyCardProps) {
  // Held by each card for itself, so taking one over marks only its own button as busy.
  const [busy, run] = useBusy()
  return (
    <li className="flex flex-col gap-2 rounded-lg border border-dashed p-4">
      <p className="font-medium">{name}</p>
      <p className="text-muted-foreground">{description}</p>
      <div className="mt-auto flex items-center justify-between gap-2">
        <Badge>{pageLabel(type)}</Badge>
        {onTake && (
          <Button variant="outline" size="sm" busy={busy} onClick={() => run(onTake)}>
            Take over
          </Button>
        )}
      </div>
    </li>
  )
}
