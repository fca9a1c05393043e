import { useMemo } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'
import type { OpenProject } from './projectTasks.ts'
import { usualSettings } from './viewSettings.ts'

/** Everything about a project that its views and an open task need. */
export function useOpenProject(projectId: string): OpenProject {
  const { userId, canEdit, all } = useWorkstepApp()
  const project = all.find(({ id }) => id === projectId)
  const store = useWorkstepTasks(projectId, userId, canEdit && project?.status !== 'archived')
  const ids = useMemo(
    () => [...new Set(store.allTasks.map(({ assignee_id }) => assignee_id))],
    [store.allTasks],
  )
  const nameOf = usePeople(ids)
  const personOf = useMemo(() => {
    // Each the same object for all their tasks, or every line would be drawn anew with the list.
    const people = new Map(ids.map((id) => [id, id ? nameOf(id) : undefined]))
    return (id: string | null | undefined) => (id ? (people.get(id) ?? nameOf(id)) : undefined)
  }, [ids, nameOf])
  return {
    ...store,
    project,
    personOf,
    shown: store.tasks,
    settings: usualSettings,
    isPlaced: true,
  }
}
