import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type ScrivanaFolder = Row<'scrivana_folders'>

export const folderRecords = defineRecords({
  table: 'scrivana_folders',
  key: 'scrivana-folders',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  messages: { removed: 'Folder deleted' },
  // What stood in a deleted folder moves to the one around it.
  alsoChanges: ['scrivana_documents'],
})

const byName = new Intl.Collator('en', { numeric: true }).compare

/** The folders inside another, or at the top, as people sort names. */
export const foldersIn = (folders: readonly ScrivanaFolder[], parentId: string | null) =>
  folders.filter(({ parent_id }) => parent_id === parentId).sort((a, b) => byName(a.name, b.name))

/** All folders in the order of the tree, each with its depth. */
export function folderOptions(folders: readonly ScrivanaFolder[]) {
  const below = (parentId: string | null, path: string): { value: string; label: string }[] =>
    foldersIn(folders, parentId).flatMap(({ id, name }) => [
      { value: id, label: path + name },
      ...below(id, `${path + name} / `),
    ])
  return below(null, '')
}
