import { useMemo } from 'react'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { moveToFolder } from './agreements.ts'

export type SigningFolder = Row<'inkseal_folders'>

export interface FolderNode {
  id: string
  name: string
  color: string | null
  children: FolderNode[]
}

const folderRecords = defineRecords({
  table: 'inkseal_folders',
  key: 'inkseal-folders',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  // The agreements of a deleted folder are in none.
  alsoChanges: ['inkseal_documents'],
})

/** Folders under their parents. One whose parent can't be found stands at the top. */
function folderTree(folders: readonly SigningFolder[]): FolderNode[] {
  const nodes = new Map(
    folders.map(({ id, name, color }): [string, FolderNode] => [
      id,
      { id, name, color, children: [] },
    ]),
  )
  const top: FolderNode[] = []
  for (const { id, parent_id } of folders) {
    const parent = nodes.get(parent_id ?? '')
    ;(parent?.children ?? top).push(nodes.get(id)!)
  }
  return top
}

/** The place of a new folder: after all others. */
const nextPosition = (folders: readonly Pick<SigningFolder, 'position'>[]): number =>
  Math.max(-1, ...folders.map(({ position }) => position)) + 1

/** A workspace's folders, and the ways to file agreements in them. */
export function useInksealFolders(workspaceId: string | null | undefined) {
  const { rows: folders, isLoading, query } = folderRecords.useList(workspaceId)
  const tree = useMemo(() => folderTree(folders), [folders])
  return {
    folders,
    tree,
    isLoading,
    query,
    createFolder: (folder: Omit<NewRow<'inkseal_folders'>, 'workspace_id' | 'position'>) =>
      folderRecords.add({
        ...folder,
        workspace_id: workspaceId ?? '',
        position: nextPosition(folders),
      }),
    renameFolder: (id: string, name: string) => folderRecords.update({ id, name }),
    /** Gives the way back, with everything that was filed in it. */
    deleteFolder: async (id: string) => {
      const folder = folders.find((one) => one.id === id)
      const inside = folders.filter(({ parent_id }) => parent_id === id)
      const filed = await readAll<{ id: string }>((from, to) =>
        supabase
          .from('inkseal_documents')
          .select('id')
          .eq('folder_id', id)
          .order('id')
          .range(from, to),
      )
      await folderRecords.remove(id)
      return async () => {
        if (!folder) return
        const { created_at: _, updated_at: __, ...values } = folder
        await folderRecords.add(values)
        for (const one of inside) await folderRecords.update({ id: one.id, parent_id: id })
        if (filed.length > 0) {
          await moveToFolder(
            filed.map((one) => one.id),
            id,
          )
        }
      }
    },
    moveDocToFolder: (documentId: string, folderId: string | null) =>
      moveToFolder([documentId], folderId),
  }
}
