/*
 * Collects a name, a description, an icon and a colour in a dialog, and creates a project from
 * them, optionally filled from a template. The chosen template is kept as its place in the list,
 * written as a string, and is looked up anew at each render. Submitting reads the template,
 * creates the project, closes the dialog and then opens the project. Nothing is written before
 * that, so cancelling has nothing to undo.
 */
import { useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readProjectTemplate, workstepSystemTemplates } from '#lib/tasks/templates.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { templateRecords } from '../records/lists.ts'
import { createProject } from '../records/projects.ts'
import { ProjectLook } from './ProjectLook.tsx'

/** Names a new project and gives it a face, from nothing or from a template. */
export default function NewProjectDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId, openProject } = useWorkstepApp()
  const { rows: own } = templateRecords.useList(workspaceId)
  // The workspace's own templates come before the built-in ones, and those of other types are left
  // out. The select's values are indexes into this filtered list, so the options and both lookups
  // must use this same array.
  const templates = [...own, ...workstepSystemTemplates].filter(
    ({ template_type }) => template_type === 'project',
  )
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  // This icon and the colour below are the first entries of `projectIcons` and `workstepColors`,
  // so the dialog starts on presets that `ProjectLook` offers.
  const [icon, setIcon] = useState('📋')
  const [color, setColor] = useState('#d946ef')
  const [chosen, setChosen] = useState('none')
  const [busy, run] = useBusy()
  // `Number('none')` is NaN, and indexing with it gives undefined, which stands for no template.
  // The value '0' gives the first template.
  const template = templates[Number(chosen)]

  const create = () =>
    run(async () => {
      // The button is disabled for a blank name, but the check here also covers a submit that
      // doesn't come from the button.
      if (!name.trim()) return
      // Stays undefined without a template, and `createProject` then gets no template data.
      const data = template && readProjectTemplate(template.template_data)
      const project = await createProject(workspaceId, { name, description, icon, color }, data)
      // Reached only when the project has been created. If that fails, the dialog is neither
      // closed nor is a project opened, and what was typed is still there.
      onClose()
      openProject(project.id)
    })
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <IconDisplay icon={icon} /> New Project
        </span>
      }
      size="md"
    >
      <Form onSubmit={create}>
        <DialogBody className="grid grid-cols-2 gap-4">
          <Field label="Project name" className="col-span-2">
            <Input
              autoFocus
              value={name}
              maxLength={300}
              placeholder="e.g. Product Launch Q1"
              onChange={(event) => setName(event.target.value)}
            />
          </Field>
          <Field label="Description (optional)" className="col-span-2">
            <Textarea
              value={description}
              rows={2}
              placeholder="What is this project about?"
              onChange={(event) => setDescription(event.target.value)}
            />
          </Field>
          <Field label="Begin with" className="col-span-2">
            <Select
              value={chosen}
              onValueChange={(next) => {
                setChosen(next)
                // Looks up `next` and not `chosen`, which still holds the earlier choice until the
                // next render.
                const from = templates[Number(next)]
                // A template brings its icon along, replacing one picked before. Going back to
                // 'none' finds no template and leaves the icon as it is. Name, description and
                // colour aren't touched by either.
                if (from) setIcon(from.icon)
              }}
              options={[
                { value: 'none', label: 'To Do, In Progress, Done' },
                ...templates.map((each, i) => ({
                  value: String(i),
                  label: each.name,
                  icon: <IconDisplay icon={each.icon} />,
                })),
              ]}
            />
          </Field>
          <ProjectLook icon={icon} color={color} onIcon={setIcon} onColor={setColor} />
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit" disabled={!name.trim() || busy}>
            {busy ? 'Creating...' : 'Create Project'}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
