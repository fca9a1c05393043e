/*
 * Reads a workspace's courses as choices for a form, with the id as value and the title as label.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { FieldChoice } from '#core/registers/register.ts'

/** The courses that somebody can be enrolled in. */
export const coursesOf = (workspaceId: string | undefined) =>
  tableQuery<FieldChoice[]>({
    key: ['crewden-courses', workspaceId ?? null],
    tables: ['crewden_training_courses'],
    enabled: Boolean(workspaceId),
    // `enabled` holds the query back until there is a workspace, which the `!` below relies on.
    read: async () => {
      const courses = supabase.from('crewden_training_courses').select('id, title')
      // Courses of the same title are ordered by id, so their order stays fixed between reads.
      const found = dataOf(
        await courses.eq('workspace_id', workspaceId!).order('title').order('id'),
      )
      return (found ?? []).map(({ id, title }) => ({ value: id, label: title }))
    },
  })
