/*
 * Shows a project's settings in three tabs: its name and look, its custom fields, and the shared
 * labels. The dialog takes only an id and finds the project in the app context at each render, so
 * it follows changes to the record. The first tab is a form that keeps a draft and writes it on
 * Save, whereas the other two write their changes as they are made. Saving or archiving from the
 * form closes the dialog.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { archiveProject, updateProject, type WorkstepProject } from '../records/projects.ts'
import { LabelManager } from './LabelManager.tsx'
import { ProjectLook } from './ProjectLook.tsx'
import { TaskFieldManager } from './TaskFieldManager.tsx'

interface ProjectSettingsDialogProps {
  projectId: string
  onClose: () => void
}

/**
 * These values tie each entry of `tabs` to its `TabPanel`, so a new tab needs all three places.
 */
type Tab = 'project' | 'fields' | 'labels'

/** How a project is called and looks, its own fields, and the labels that all projects share. */
export default function ProjectSettingsDialog({ projectId, onClose }: ProjectSettingsDialogProps) {
  const { all } = useWorkstepApp()
  // Looked up by id instead of taking a project as a prop, which could be out of date after an
  // update.
  const project = all.find(({ id }) => id === projectId)
  const [tab, setTab] = useState<Tab>('project')
  // The id may match nothing, and then no dialog is drawn. This has to stay below the hooks, which
  // must run in the same order at each render.
  if (!project) return null
  return (
    <Dialog open onOpenChange={onClose} title="Project settings" size="lg">
      <div className="flex min-h-0 flex-col px-5 pb-1">
        <Tabs
          label="Settings"
          value={tab}
          onValueChange={setTab}
          tabs={[
            { value: 'project', label: 'Project' },
            { value: 'fields', label: 'Custom fields' },
            { value: 'labels', label: 'Labels' },
          ]}
        >
          <TabPanel value="project">
            <ProjectForm key={project.id} project={project} onClose={onClose} />
          </TabPanel>
          <TabPanel value="fields" className="min-h-72 py-4">
            <TaskFieldManager projectId={project.id} />
          </TabPanel>
          <TabPanel value="labels" className="min-h-72 py-4">
            <LabelManager />
          </TabPanel>
        </Tabs>
      </div>
    </Dialog>
  )
}

/**
 * Edits a draft of the project. The state is filled from the props only on mounting, so a newer
 * record doesn't overwrite what is being typed. The caller's `key` mounts the form afresh for
 * another project, which would otherwise show the earlier one's values.
 */
function ProjectForm({ project, onClose }: { project: WorkstepProject; onClose: () => void }) {
  const [name, setName] = useState(project.name)
  // The textarea needs a string, so null becomes an empty one. Saving turns a blank description
  // back into null.
  const [description, setDescription] = useState(project.description ?? '')
  const [icon, setIcon] = useState(project.icon)
  const [color, setColor] = useState(project.color)
  const save = async () => {
    // A returned object holds messages by field. Its key has to match the `name` given to the
    // field and the input below. Nothing is written in this case.
    if (!name.trim()) return { name: 'A project needs a name.' }
    await updateProject(project, {
      name: name.trim(),
      description: description.trim() || null,
      icon,
      color,
    })
    // Comes after the awaited update, so a failed save leaves the dialog open with the draft in
    // it.
    onClose()
  }
  return (
    <Form onSubmit={save} className="gap-0">
      <DialogBody className="-mx-1 grid grid-cols-2 gap-4 px-1">
        <Field label="Name" name="name" className="col-span-2">
          <Input
            name="name"
            value={name}
            maxLength={300}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <Field label="Description" optional className="col-span-2">
          <Textarea
            value={description}
            rows={3}
            onChange={(event) => setDescription(event.target.value)}
          />
        </Field>
        <ProjectLook icon={icon} color={color} onIcon={setIcon} onColor={setColor} />
      </DialogBody>
      <DialogFooter className="px-0">
        {project.status === 'active' && (
          <Button
            variant="ghost"
            className="mr-auto text-destructive"
            onClick={async () => {
              // Archives the stored project; changes to the draft that weren't saved are dropped
              // when the dialog closes.
              await archiveProject(project)
              onClose()
            }}
          >
            Archive project
          </Button>
        )}
        <Button type="submit">Save</Button>
      </DialogFooter>
    </Form>
  )
}
