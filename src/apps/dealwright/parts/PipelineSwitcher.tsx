/*
 * Shows the current pipeline as the button of a menu, in which another can be chosen. Whoever can
 * manage also finds entries there to make, rename, merge and delete pipelines. Deleting asks
 * through a confirmation; the other three set one shared state, which decides what dialog stands
 * beside the menu. Making and renaming share a small form for the name, and what is done with that
 * name is handed to it as a callback.
 */
import { ChevronsUpDown, Merge, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useCrm } from '../records/crm.ts'
import { createPipeline, deletePipeline, pipelines as records } from '../records/pipelines.ts'
import { MergePipelineDialog } from './MergePipelineDialog.tsx'

/** The pipeline that the sales views show; admins make, rename and delete them here. */
export function PipelineSwitcher() {
  const { pipelines, pipeline, choosePipeline, canManage, workspaceId } = useCrm()
  // One value for three dialogs, so that no two are open together; undefined means none.
  const [asked, setAsked] = useState<'new' | 'rename' | 'merge'>()
  // With a single pipeline there is nothing to choose, so the menu is left to those who can
  // manage. Without a current pipeline nobody sees it, and the code below can rely on there being
  // one.
  if (!pipeline || (pipelines.length < 2 && !canManage)) return null
  const remove = async () => {
    // The pipeline is the one of the render in which the entry was pressed. The one that the
    // question names is therefore the one deleted, even if the choice changes while the question
    // is open.
    const agreed = await confirm({
      title: `Delete “${pipeline.name}”?`,
      description: 'Its stages and figures are deleted for good. A pipeline with deals stays.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await deletePipeline(pipeline.id)
  }
  return (
    <div className="px-2 pb-2">
      <DropdownMenu
        trigger={
          <Button variant="outline" size="sm" className="w-full justify-between">
            <span className="truncate">{pipeline.name}</span>
            <ChevronsUpDown aria-hidden />
          </Button>
        }
      >
        <MenuChoice
          label="Pipeline"
          value={pipeline.id}
          onValueChange={choosePipeline}
          options={pipelines.map(({ id, name }) => ({ value: id, label: name }))}
        />
        {canManage && (
          <>
            <MenuSeparator />
            <MenuItem icon={Plus} onClick={() => setAsked('new')}>
              New pipeline
            </MenuItem>
            <MenuItem icon={Pencil} onClick={() => setAsked('rename')}>
              Rename
            </MenuItem>
            <MenuItem
              icon={Merge}
              disabled={pipelines.length < 2}
              onClick={() => setAsked('merge')}
            >
              Merge into another
            </MenuItem>
            <MenuItem
              icon={Trash2}
              destructive
              disabled={pipelines.length < 2}
              onClick={() => void remove()}
            >
              Delete
            </MenuItem>
          </>
        )}
      </DropdownMenu>
      {asked === 'merge' && <MergePipelineDialog onClose={() => setAsked(undefined)} />}
      {asked && asked !== 'merge' && (
        <NameDialog
          title={asked === 'new' ? 'New pipeline' : 'Rename pipeline'}
          first={asked === 'new' ? '' : pipeline.name}
          onSave={async (name) => {
            // A rename keeps the id, so the choice stays as it is. A new pipeline has to be
            // created first, because choosePipeline takes what createPipeline gives back.
            if (asked === 'rename') await records.update({ id: pipeline.id, name })
            else choosePipeline(await createPipeline(workspaceId ?? '', name))
          }}
          onClose={() => setAsked(undefined)}
        />
      )}
    </div>
  )
}

interface NameDialogProps {
  title: string
  first: string
  /**
   * Gets the name trimmed and never empty. The form waits for it, so a failed save rejects the
   * form's submit too.
   */
  onSave: (name: string) => Promise<void>
  onClose: () => void
}

function NameDialog({ title, first, onSave, onClose }: NameDialogProps) {
  // The first name is read once, when the form appears. Closing removes the form, so the next
  // opening starts afresh and not with what was typed before.
  const [name, setName] = useState(first)
  return (
    <FormDialog
      size="sm"
      title={title}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // A name of blanks alone counts as empty and is refused before anything is saved; ' North
        // ' is saved as 'North'.
        if (!name.trim()) return { name: 'Enter a name.' }
        await onSave(name.trim())
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onChange={({ target }) => setName(target.value)} />
      </Field>
    </FormDialog>
  )
}
