import { type ManagedTag, type TagLook, TagManager } from '#core/tags/TagManager.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useAgreementTotals } from '../records/agreements.ts'
import { renameTag, tagRecords } from '../records/tags.ts'
import { tagGroups } from './tagLooks.ts'

type ListedTag = ManagedTag & { id?: string }

/** Every tag of the workspace with its colour, its group and how many agreements carry it. */
export default function InksealTagManager() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id ?? ''
  const { rows } = tagRecords.useList(workspaceId)
  const totals = useAgreementTotals(workspaceId)
  const counts = totals.data?.tags ?? {}
  // Some come from other apps, or were typed on an agreement, and have no look of their own yet.
  const unknown = Object.keys(counts).filter((name) => rows.every((tag) => tag.name !== name))
  const tags: ListedTag[] = [
    ...rows.map(({ id, name, color, tag_group: group }) => {
      return { id, name, color, group, count: counts[name] ?? 0 }
    }),
    ...unknown.map((name) => ({ name, count: counts[name]! })),
  ].sort((a, b) => a.name.localeCompare(b.name))

  const save = async ({ name, color, group = 'custom' }: TagLook, former?: ListedTag) => {
    if (former && name !== former.name) await renameTag(workspaceId, former.name, name)
    const look = { color, tag_group: group }
    if (former?.id) await tagRecords.update({ id: former.id, ...look })
    else await tagRecords.add({ workspace_id: workspaceId, name, ...look })
  }
  return (
    <TagManager
      tags={{ ...totals, data: totals.data && tags }}
      noun="agreement"
      hint="Tags label agreements across folders."
      example="A tag may say “urgent” or name a team."
      groups={tagGroups}
      onSave={save}
      onRemove={({ name }) => renameTag(workspaceId, name, null)}
    />
  )
}
