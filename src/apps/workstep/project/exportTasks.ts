/*
 * Asks for consent, then fetches the descriptions, puts the tasks in section order, has `taskFile`
 * write them as CSV and hands the text over for saving. The tasks, subtasks and names come from
 * the open project; the descriptions are read from the database at that moment. A refusal ends it
 * before anything is read, and an error after that becomes a toast instead of reaching the caller.
 */
import { supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { fileNamePart } from '#lib/text.ts'
import type { OpenProject } from './projectTasks.ts'
import { taskFile } from './taskFile.ts'

/** Saves a project's tasks as a file, once its reader knows what stays behind. */
export async function exportTasks(
  { projectId, project, tasks, subtasksOf, sections, personOf }: OpenProject,
  labels: readonly { id: string; name: string }[],
): Promise<void> {
  const agreed = await confirm({
    title: 'Save the tasks as a file?',
    description:
      'Titles, dates, people, labels, texts and subtasks are in it, and “Import tasks” reads it back. Comments, attachments, dependencies, hours and the project’s own fields are not.',
    confirmLabel: 'Save as CSV',
  })
  if (!agreed) return
  try {
    // Sorting by id keeps the pages from overlapping or leaving rows out between two requests.
    const rows = await readAll((from, to) =>
      supabase
        .from('workstep_tasks')
        .select('id, description')
        .eq('project_id', projectId)
        .not('description', 'is', null)
        .order('id')
        .range(from, to),
    )
    // As they stand in the project, and so would its sections if the file made them anew.
    const place = (id: string | null) => sections.findIndex((section) => section.id === id)
    // `findIndex` gives -1 without a known section, so those tasks come first. The sort is stable,
    // so tasks of one section keep their order.
    const ordered = tasks.toSorted((a, b) => place(a.section_id) - place(b.section_id))
    const text = taskFile(
      ordered,
      subtasksOf,
      new Map(rows.map((row) => [row.id, row.description])),
      {
        section: (id) => sections.find((section) => section.id === id)?.name,
        person: (id) => personOf(id)?.name,
        label: (id) => labels.find((label) => label.id === id)?.name,
      },
    )
    // Covers a missing project as well as a name of which nothing usable is left.
    const name = fileNamePart(project?.name ?? '') || 'project'
    saveTextFile(`${name}-tasks-${localToday()}.csv`, text)
  } catch (error) {
    toast.error('The tasks weren’t saved', { description: (error as Error).message })
  }
}
