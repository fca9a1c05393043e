import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, refreshTables, tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'

/** What somebody is to do, as another app words it. */
export interface ActionItem {
  title: string
  /** Who should do it, in words. */
  owner?: string
  /** When it is due, in words. */
  dueHint?: string
  due_date?: Day
  description?: string
}

export interface TargetProject {
  id: string
  name: string
  icon: string
}

const targetProject = (workspaceId: string | undefined) =>
  tableQuery<TargetProject | null>({
    key: ['workstep-target', workspaceId ?? null],
    tables: ['workstep_projects'],
    enabled: Boolean(workspaceId),
    read: async (signal) =>
      dataOf(
        await supabase
          .from('workstep_projects')
          .select('id, name, icon')
          .eq('workspace_id', workspaceId ?? '')
          .eq('status', 'active')
          .order('updated_at', { ascending: false })
          .order('id')
          .limit(1)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** The active project that was changed last: where tasks from other apps go. Null where there is none. */
export const useTargetProject = (workspaceId: string | undefined) =>
  useQuery(targetProject(workspaceId)).data

/** Begins a project for tasks from other apps, where `useTargetProject` knows none. */
export async function beginProject(workspaceId: string, name: string): Promise<string> {
  const project = await callDatabase('workstep_begin_project', {
    p_workspace_id: workspaceId,
    p_project: { name },
  })
  void refreshTables(['workstep_projects'])
  return project.id
}

/** Adds tasks behind those of a project, all or none, and says how many. */
export async function addItems(projectId: string, items: readonly ActionItem[]): Promise<number> {
  const count = await callDatabase('workstep_add_items', {
    p_project_id: projectId,
    p_items: items.map((item) => ({ ...item })),
  })
  void refreshTables(['workstep_tasks'])
  void queryClient.invalidateQueries({ queryKey: ['workstep'] })
  return count
}
