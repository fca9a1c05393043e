/*
 * Holds a workspace's projects and project templates as records, and adds cloning and removal.
 * Removing goes through a database function, because files and translations are affected as well.
 * The statuses are described in one table, from which the options for a choice are derived.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Tone } from '#core/ui/Badge.tsx'

export type Project = Row<'versalo_projects'>

export const projects = defineRecords({
  table: 'versalo_projects',
  key: 'versalo-projects',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  messages: { added: 'Project created', updated: 'Project updated' },
})

/**
 * Differs from `projects` only in what it says after adding. Table, key, scope and order have to
 * stay the same in both, as they stand for the same list.
 */
const clones = defineRecords({
  table: 'versalo_projects',
  key: 'versalo-projects',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  messages: { added: 'Project cloned' },
})

/** The same set-up without the files. */
export const cloneProject = (project: Project) =>
  clones.add({
    workspace_id: project.workspace_id,
    name: `${project.name} (Copy)`,
    description: project.description,
    source_language: project.source_language,
    target_languages: project.target_languages,
    deadline: project.deadline,
  })

export const removeProject = (id: string) =>
  write({
    run: () => callDatabase('versalo_remove_project', { p_project_id: id }),
    changes: ['versalo_projects', 'versalo_files', 'versalo_translations'],
    success: 'Project deleted',
    failure: 'Failed to delete project',
  })

/** Removes a project that nothing could be brought into, without a word, and says whether it is gone. */
export const clearProject = (id: string) =>
  write({
    // Names only the projects as changed, since nothing was brought in that could have files or
    // translations. The promise doesn't reject: a failure arrives as false, so the caller has to
    // look at the result.
    run: () => callDatabase('versalo_remove_project', { p_project_id: id }),
    changes: ['versalo_projects'],
    failure: false,
  }).then(
    () => true,
    () => false,
  )

export const projectTemplates = defineRecords({
  table: 'versalo_project_templates',
  key: 'versalo-project-templates',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Template saved', removed: 'Template deleted' },
})

export const projectStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  in_progress: { label: 'In Progress', tone: 'primary' },
  review: { label: 'Review', tone: 'warning' },
  delivered: { label: 'Delivered', tone: 'success' },
  archived: { label: 'Archived', tone: 'neutral' },
}
/**
 * The options come in the order of the keys above, so moving a status there moves it in the list
 * too.
 */
export const statusOptions = Object.entries(projectStatuses).map(([value, { label }]) => ({
  value,
  label,
}))
