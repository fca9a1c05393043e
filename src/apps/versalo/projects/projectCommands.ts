/*
 * Builds the list of commands for one project, so that its card and its page offer the same
 * actions. Each command acts on the project it was built from, while opening the dialog and
 * leaving the page are left to callbacks of the caller.
 */
import { Copy, LayoutTemplate, Pencil, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { cloneProject, type Project, projectTemplates, removeProject } from '../records/projects.ts'

interface ProjectCommandsOptions {
  canEdit: boolean
  onEdit: () => void
  /**
   * Called only after the removal has gone through, not when the user declines or the removal
   * fails.
   */
  onRemoved?: () => void
}

/** What can be done to a project, wherever it is shown. */
export function projectCommands(
  project: Project,
  { canEdit, onEdit, onRemoved }: ProjectCommandsOptions,
): Command[] {
  const { id, name, workspace_id, description, source_language, target_languages } = project
  // Each id carries the project's id, because a list shows these commands for many projects at
  // once.
  return [
    { id: `versalo.edit.${id}`, label: 'Edit', icon: Pencil, available: canEdit, run: onEdit },
    {
      id: `versalo.clone.${id}`,
      label: 'Clone without files',
      icon: Copy,
      available: canEdit,
      run: () => cloneProject(project),
    },
    {
      id: `versalo.template.${id}`,
      label: 'Save as template',
      icon: LayoutTemplate,
      available: canEdit,
      // Copies only what a new project can start from; deadline and status stay behind.
      run: () =>
        projectTemplates.add({
          workspace_id,
          name,
          description,
          source_language,
          target_languages,
        }),
    },
    {
      id: `versalo.remove.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      run: async () => {
        const agreed = await confirm({
          title: `Delete the project “${name}”?`,
          description:
            'Its files and all their translations go with it. What was confirmed stays in the memory.',
          confirmLabel: 'Delete project',
          destructive: true,
        })
        if (!agreed) return
        await removeProject(id)
        onRemoved?.()
      },
    },
  ]
}
