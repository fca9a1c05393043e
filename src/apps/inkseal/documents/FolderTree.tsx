import { Files, FolderPlus } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { toast } from '#core/ui/toast.tsx'
import type { FolderNode as Folder } from '../records/folders.ts'
import { FolderNode } from './FolderNode.tsx'
import { NameInput } from './NameInput.tsx'
import { railRowClass } from './railRowClass.ts'

interface FolderTreeProps {
  tree: readonly Folder[]
  /** Null: all agreements. */
  activeFolderId: string | null
  /** How many agreements each folder holds, by its id. */
  counts?: Readonly<Record<string, number>>
  onSelectFolder: (id: string | null) => void
  onCreateFolder: (name: string, parentId?: string) => Promise<unknown>
  onRenameFolder: (id: string, name: string) => Promise<unknown>
  onDeleteFolder: (id: string) => Promise<() => Promise<void>>
  className?: string
}

/** A workspace's folders, to choose one and to keep them in order. */
export function FolderTree({
  tree,
  activeFolderId,
  counts = {},
  onSelectFolder,
  onCreateFolder,
  onRenameFolder,
  onDeleteFolder,
  className,
}: FolderTreeProps) {
  const [isAdding, setAdding] = useState(false)
  const create = async (name: string) => {
    try {
      await onCreateFolder(name)
      setAdding(false)
      toast.success('Folder created')
    } catch {
      toast.error('Failed to create folder')
    }
  }
  return (
    <div className={cn('flex flex-col', className)}>
      <button
        type="button"
        aria-current={activeFolderId === null || undefined}
        onClick={() => onSelectFolder(null)}
        className={cn(railRowClass, 'pl-7', activeFolderId === null && 'bg-selected font-medium')}
      >
        <Files aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        All Documents
      </button>
      {tree.map((folder) => (
        <FolderNode
          key={folder.id}
          folder={folder}
          depth={0}
          activeFolderId={activeFolderId}
          counts={counts}
          onSelect={onSelectFolder}
          onRename={onRenameFolder}
          onDelete={onDeleteFolder}
          onCreateSub={(parentId, name) => onCreateFolder(name, parentId)}
        />
      ))}
      {isAdding ? (
        <NameInput
          label="Folder name…"
          className="ml-7"
          onSubmit={create}
          onCancel={() => setAdding(false)}
        />
      ) : (
        <button
          type="button"
          onClick={() => setAdding(true)}
          className={cn(railRowClass, 'pl-7 text-muted-foreground')}
        >
          <FolderPlus aria-hidden className="size-4 shrink-0" />
          New Folder
        </button>
      )}
    </div>
  )
}
