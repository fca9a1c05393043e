/*
 * Shows one template with its name, type and version above its text. The template is looked up by
 * id in the workspace's list instead of being fetched alone, so the header follows that list. The
 * text goes another way: RecordText gets only the table and the record id. Name and other details
 * are changed in a dialog that is mounted on demand.
 */
import type { Editor } from '@tiptap/core'
import { ChevronLeft, Pencil } from 'lucide-react'
import { useState } from 'react'
import { RecordText } from '#apps/scrivana/public.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ClauseInsertPopover } from '../contract/ClauseInsertPopover.tsx'
import { VariableInsertPopover } from '../contract/VariableInsertPopover.tsx'
import { typeLabel } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { templateCategories, templates } from '../records/templates.ts'
import { useContractLooks } from '../settings/useContractLooks.ts'
import { CreateTemplateDialog } from './CreateTemplateDialog.tsx'

/**
 * Standing outside the component, this function stays the same one from render to render. Both
 * popovers need the live editor, which is why they are built from a function and not passed as
 * ready elements.
 */
const tools = (editor: Editor) => (
  <>
    <ClauseInsertPopover editor={editor} />
    <VariableInsertPopover editor={editor} />
  </>
)
/**
 * One shared empty list, because a literal in the markup would be a new array on every render.
 */
const given: readonly string[] = []

/** A template's text, in which names stand for what each contract fills in. */
export function TemplateEditor({ id }: { id: string }) {
  const { open } = useFrame()
  const { workspaceId, canEdit } = usePactora()
  const { query } = templates.useList(workspaceId)
  const { rows: categories } = templateCategories.useList(workspaceId)
  const branding = useContractLooks()
  // The dialog is mounted only while this is true, so each opening starts it anew from the
  // template as it is then.
  const [isEditing, setEditing] = useState(false)
  return (
    <QueryView query={query} failure="The template could not be loaded.">
      {(rows) => {
        const template = rows.find((each) => each.id === id)
        // Reached when the list has loaded without this id, be it that the template was deleted or
        // that the address names one this workspace does not have.
        if (!template) {
          return (
            <EmptyState
              icon={Pencil}
              title="This template isn’t here"
              description="It may have been deleted."
              actionLabel="Go to Templates"
              onAction={() => open('templates')}
              className="m-auto"
            />
          )
        }
        // The workspace id is read from the template itself, which is sure to belong to the record
        // shown. Passing the template to CreateTemplateDialog is what sets this use apart from the
        // one in the list, which passes none and waits for onCreated instead. The min-h-0 classes
        // let the text area shrink below the height of its content inside the flex column.
        return (
          <div className="flex h-full min-h-0 flex-col">
            <header className="flex shrink-0 items-center gap-3 border-b px-4 py-2">
              <IconButton
                icon={ChevronLeft}
                size="icon-sm"
                label="All templates"
                onClick={() => open('templates')}
              />
              <div className="min-w-0 flex-1">
                <h2 className="truncate font-semibold">{template.name}</h2>
                <p className="truncate text-muted-foreground text-xs">
                  {typeLabel(template.contract_type)} · v{template.version}
                </p>
              </div>
              {canEdit && (
                <Button variant="outline" size="sm" onClick={() => setEditing(true)}>
                  <Pencil aria-hidden /> Edit
                </Button>
              )}
            </header>
            <div className="flex min-h-0 flex-1 flex-col">
              <RecordText
                table="pactora_templates"
                recordId={id}
                workspaceId={template.workspace_id}
                given={given}
                branding={branding}
                tools={tools}
              />
            </div>
            {isEditing && (
              <CreateTemplateDialog
                workspaceId={template.workspace_id}
                categories={categories}
                template={template}
                onClose={() => setEditing(false)}
              />
            )}
          </div>
        )
      }}
    </QueryView>
  )
}
