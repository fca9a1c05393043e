/*
 * Shows the templates in two tabs, the built-in ones and those of the workspace, and lets editors
 * start from them. Each card reads its own template_data and acts by its kind: a project is
 * created and opened at once, while a task first needs a project to go into and is then handed to
 * ApplyTaskTemplate. New templates come from SaveTemplateDialog, which is mounted only while it is
 * open and so begins empty each time.
 */
import { LayoutTemplate, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuGroup, MenuItem } from '#core/ui/Menu.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import {
  readProjectTemplate,
  readTaskTemplate,
  workstepSystemTemplates,
} from '#lib/tasks/templates.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { templateRecords } from '../records/lists.ts'
import { createProject } from '../records/projects.ts'
import { ApplyTaskTemplate } from './ApplyTaskTemplate.tsx'
import { SaveTemplateDialog } from './SaveTemplateDialog.tsx'

/**
 * Covers stored and built-in templates alike. One without an id gets no delete button and is keyed
 * by its name, so such names must differ within a list. template_data is unknown on purpose of
 * use: it has to go through one of the readers before anything is taken from it.
 */
export interface Template {
  id?: string
  name: string
  template_type: string
  description: string | null
  icon: string
  template_data: unknown
}

type Tab = 'own' | 'system'

/** What can be begun again and again: whole projects, and tasks with their steps. */
export default function WorkstepTemplatesView() {
  const { workspaceId, canEdit } = useWorkstepApp()
  // Asked for as soon as the view opens, although the built-in tab is the one that shows first.
  const { query } = templateRecords.useList(workspaceId)
  const [tab, setTab] = useState<Tab>('system')
  const [isSaving, setSaving] = useState(false)
  // A function and not a component, because it serves twice: called directly for the built-in
  // templates, and given to QueryView, which calls it with the loaded rows.
  const cards = (templates: readonly Template[]) => (
    <div className="grid grid-cols-1 gap-3 pt-4 @lg/view:grid-cols-2 @2xl/view:grid-cols-3">
      {templates.map((template) => (
        <TemplateCard key={template.id ?? template.name} template={template} />
      ))}
    </div>
  )
  return (
    <>
      <Tabs
        label="Templates"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'system', label: 'Built in' },
          { value: 'own', label: 'Your workspace’s' },
        ]}
        end={
          canEdit && (
            <Button size="sm" className="mb-1 ml-auto" onClick={() => setSaving(true)}>
              <Plus aria-hidden /> Save a template
            </Button>
          )
        }
      >
        <TabPanel value="system">
          {cards(workstepSystemTemplates.map((each) => ({ ...each })))}
        </TabPanel>
        <TabPanel value="own">
          <QueryView
            query={query}
            failure="The templates could not be loaded."
            empty={
              <div className="pt-4">
                <EmptyHint
                  icon={LayoutTemplate}
                  title="No templates of your own yet"
                  hint="Save a project that went well, and begin the next one from it."
                />
              </div>
            }
          >
            {cards}
          </QueryView>
        </TabPanel>
      </Tabs>
      {isSaving && (
        <SaveTemplateDialog
          onClose={() => {
            setSaving(false)
            // The dialog gives no reason when it closes, so this tab comes up after cancelling as
            // well as after saving.
            setTab('own')
          }}
        />
      )}
    </>
  )
}

/**
 * Holds no copy of the template; the one thing it remembers is the project that a task is being
 * added to. All its buttons are for those who may edit, and others see only the description and
 * the summary.
 */
function TemplateCard({ template }: { template: Template }) {
  const { workspaceId, canEdit, projects, openProject } = useWorkstepApp()
  const { id, name, template_type, description, icon, template_data } = template
  // Whatever is not "project" is treated as a task.
  const isProject = template_type === 'project'
  // Both readers run for every card, whatever its kind, so each must cope with data meant for the
  // other. isProject then decides which result is shown and used.
  const project = readProjectTemplate(template_data)
  const task = readTaskTemplate(template_data, name)
  // Choosing a project sets this and so mounts ApplyTaskTemplate, which does the work. Its onDone
  // clears it again, and that is what lets the same project be chosen a second time.
  const [target, setTarget] = useState<string>()
  const applyProject = async () => {
    // A template called "Launch" makes a project called "Launch (from template)". The folder icon
    // steps in for an empty string too, whereas the description is replaced only when it is null.
    const created = await createProject(
      workspaceId,
      {
        name: `${name} (from template)`,
        description: description ?? '',
        icon: icon || '📂',
        color: '#d946ef',
      },
      project,
      `Project created from "${name}" template`,
    )
    // Needs the id of the created project, hence the await above. If creating throws, nothing is
    // opened.
    openProject(created.id)
  }
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete the template “${name}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // A template without an id has no record to remove. The button is already hidden for it, but
    // the check also tells TypeScript that id is a string.
    if (isSure && id) await templateRecords.remove(id)
  }
  // The summary of a project joins its sections and adds the number of tasks only if there are
  // some; for a task it counts the subtasks.
  return (
    <article className="flex flex-col gap-2 rounded-lg border bg-card p-4">
      <header className="flex items-center gap-2">
        <IconDisplay icon={icon} className="size-5" />
        <h3 className="min-w-0 flex-1 truncate font-medium">{name}</h3>
        <Badge tone="outline">{isProject ? 'Project' : 'Task'}</Badge>
      </header>
      {description && <p className="text-muted-foreground">{description}</p>}
      <p className="text-muted-foreground text-xs">
        {isProject
          ? `${project.sections.join(' · ')}${project.tasks.length ? ` · ${counted(project.tasks.length, 'task')}` : ''}`
          : counted(task.subtasks.length, 'subtask')}
      </p>
      {canEdit && (
        <footer className="mt-auto flex items-center gap-2 pt-1">
          {isProject ? (
            <Button size="sm" variant="outline" onClick={applyProject}>
              Begin project
            </Button>
          ) : (
            <DropdownMenu
              align="start"
              trigger={
                <Button size="sm" variant="outline" disabled={projects.length === 0}>
                  Add to project
                </Button>
              }
            >
              <MenuGroup label="Add to">
                {projects.map((each) => (
                  <MenuItem key={each.id} onClick={() => setTarget(each.id)}>
                    <IconDisplay icon={each.icon} /> {each.name}
                  </MenuItem>
                ))}
              </MenuGroup>
            </DropdownMenu>
          )}
          {id && (
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Delete ${name}`}
              className="ml-auto"
              onClick={remove}
            />
          )}
        </footer>
      )}
      {target && (
        <ApplyTaskTemplate
          projectId={target}
          template={task}
          name={name}
          onDone={() => setTarget(undefined)}
        />
      )}
    </article>
  )
}
