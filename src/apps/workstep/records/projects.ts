/*
 * Lists a workspace's projects, begins new ones and changes those that exist. Edits, archiving,
 * restoring and favorites run through one shared write, which also describes the expected result
 * for the cached list. That list is the one the hook reads and splits by status.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { ProjectTemplateData } from '#lib/tasks/templates.ts'

export type WorkstepProject = Row<'workstep_projects'>

const projectRecords = defineRecords({
  table: 'workstep_projects',
  key: 'workstep-projects',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  isKept: true,
})

interface NewProject {
  name: string
  description: string
  icon: string
  color: string
}

/**
 * Shared by the four writes below. The workspace id of the project picks the cached list to
 * adjust, so the row passed in must carry its real workspace.
 */
const change = (
  { id, workspace_id }: WorkstepProject,
  values: Partial<WorkstepProject>,
  failure: string,
  success?: string,
) =>
  write({
    run: async () => {
      const rows = dataOf(
        await supabase.from('workstep_projects').update(values).eq('id', id).select('id'),
      )
      // An update that matches no row, for instance because a row policy hides it, comes back
      // without an error. Asking for the ids makes that visible: an empty answer throws, and the
      // write fails instead of reporting success.
      if (!rows?.length) throw new Error('You may not change this project.')
    },
    changes: ['workstep_projects'],
    success,
    failure,
    expect: {
      key: projectRecords.list(workspace_id).queryKey,
      // Stays undefined when the list was never loaded, and otherwise replaces just the one
      // project.
      update: (cached) =>
        (cached as WorkstepProject[] | undefined)?.map((each) =>
          each.id === id ? { ...each, ...values } : each,
        ),
    },
  })

export const updateProject = (project: WorkstepProject, values: Partial<WorkstepProject>) =>
  change(project, values, 'Failed to update project')

export const archiveProject = (project: WorkstepProject) =>
  change(project, { status: 'archived' }, 'Failed to archive project', 'Project archived')

export const restoreProject = (project: WorkstepProject) =>
  change(project, { status: 'active' }, 'Failed to restore project', 'Project restored')

/**
 * The new value is the opposite of the row passed in, not of the stored one, so an outdated row
 * can write the value that is already there.
 */
export const toggleFavorite = (project: WorkstepProject) =>
  change(project, { is_favorite: !project.is_favorite }, 'Failed to update favorite')

/** Begins a project with three sections, or with those and the tasks of a template. */
export const createProject = (
  workspaceId: string,
  project: NewProject,
  template?: ProjectTemplateData,
  success = `Project "${project.name}" created`,
): Promise<WorkstepProject> =>
  write({
    // Without a template, or with one that has no sections, the spread adds nothing and the three
    // template arguments are left out. Otherwise p_statuses runs parallel to p_sections: entry 2
    // belongs to section 2.
    run: () =>
      callDatabase('workstep_begin_project', {
        p_workspace_id: workspaceId,
        p_project: { ...project },
        ...(template?.sections.length && {
          p_sections: template.sections,
          p_tasks: template.tasks,
          p_statuses: template.sections.map((name) => template.statuses?.[name] ?? ''),
        }),
      }) as Promise<WorkstepProject>,
    changes: ['workstep_projects'],
    success,
    failure: 'Failed to create project',
  })

/** The workspace's active projects, newest first, and those in the archive. */
export function useWorkstepProjects(workspaceId: string | undefined) {
  // Both filtered lists keep the order of the rows. A project with any other status would appear
  // only in `all`.
  const { rows, query } = projectRecords.useList(workspaceId)
  return {
    query,
    all: rows,
    projects: rows.filter(({ status }) => status === 'active'),
    archived: rows.filter(({ status }) => status === 'archived'),
  }
}
