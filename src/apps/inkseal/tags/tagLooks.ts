import { useMemo } from 'react'
import { unknownColor } from '#core/tags/tagColors.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { tagRecords } from '../records/tags.ts'

export const tagGroups = [
  { value: 'status', label: 'Status' },
  { value: 'priority', label: 'Priority' },
  { value: 'department', label: 'Department' },
  { value: 'custom', label: 'Custom' },
] as const

/** The colour of a tag by its name; one that nobody gave a colour is grey. */
export function useTagColors(): (tag: string) => string {
  const { currentWorkspace } = useWorkspace()
  const { rows } = tagRecords.useList(currentWorkspace?.id)
  return useMemo(() => {
    const colors = new Map(rows.map(({ name, color }) => [name, color]))
    return (tag) => colors.get(tag) ?? unknownColor
  }, [rows])
}
