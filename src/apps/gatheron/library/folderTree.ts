interface Folder {
  id: string
  name: string
  parent_id: string | null
}

export interface FolderPlace {
  id: string
  /** "Sales / Calls" */
  label: string
  /** Itself and all that it lies in. */
  path: string[]
}

/** Folders in the order of a tree, each with the names of those around it. */
export function folderTree(folders: readonly Folder[]): FolderPlace[] {
  const known = new Map(folders.map((folder) => [folder.id, folder]))
  const around = (folder: Folder): Folder[] => {
    const path = [folder]
    for (
      let next = known.get(folder.parent_id ?? '');
      next;
      next = known.get(next.parent_id ?? '')
    ) {
      // Two people may have put each into the other.
      if (path.includes(next)) break
      path.unshift(next)
    }
    return path
  }
  return folders
    .map((folder) => {
      const path = around(folder)
      return {
        id: folder.id,
        label: path.map(({ name }) => name).join(' / '),
        path: path.map(({ id }) => id),
      }
    })
    .sort((a, b) => a.label.localeCompare(b.label))
}
