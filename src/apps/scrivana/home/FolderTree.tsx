import {
  Ellipsis,
  FileText,
  Folder,
  FolderOpen,
  FolderPlus,
  Pencil,
  Plus,
  Trash2,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { NavItem } from '#core/frame/NavItem.tsx'
import { SidebarGroup } from '#core/frame/Sidebar.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { useFinder } from '#core/ui/finders.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { folderRecords, foldersIn, type ScrivanaFolder } from '../records/folders.ts'
import { FolderDialog } from './FolderDialog.tsx'

type Asked = { to: 'add'; parentId: string | null } | { to: 'rename'; folder: ScrivanaFolder }

/** The workspace's folders, below the app's places. */
export function FolderTree() {
  const { currentWorkspace } = useWorkspace()
  const { rows: folders } = folderRecords.useList(currentWorkspace?.id)
  const { view, detail, open } = useFrame()
  const [isOpen, setOpen] = useState(true)
  const [asked, setAsked] = useState<Asked>()
  useFinder({
    group: 'Documents',
    find: async (p_words, signal) => {
      const p_workspace_id = currentWorkspace?.id ?? ''
      const search = supabase.rpc('search_documents', { p_workspace_id, p_words })
      return (dataOf(await search.abortSignal(signal)) ?? []).map(({ id, title, excerpt }) => ({
        id,
        label: title || 'Untitled Document',
        detail: excerpt ?? undefined,
        icon: FileText,
        run: () => open(id),
      }))
    },
  })
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const close = () => setAsked(undefined)
  const remove = async ({ id, name }: ScrivanaFolder) => {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      description: 'Its documents and folders move to the one around it. No document is deleted.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    await folderRecords.remove(id)
    if (detail === id) open('documents')
  }

  const list = (parentId: string | null, depth = 0): ReactNode =>
    foldersIn(folders, parentId).map((folder) => {
      const isCurrent = view === 'documents' && detail === folder.id
      return (
        <li key={folder.id}>
          <div className="group/folder relative [&>a]:pr-8" style={{ paddingLeft: depth * 12 }}>
            <NavItem
              icon={isCurrent ? FolderOpen : Folder}
              isCurrent={isCurrent}
              to={`/scrivana/documents/${folder.id}`}
            >
              {folder.name}
            </NavItem>
            {canEdit && (
              <DropdownMenu
                trigger={
                  <IconButton
                    icon={Ellipsis}
                    size="icon-sm"
                    label={`Actions for ${folder.name}`}
                    className="absolute top-0.5 right-0.5 size-6 not-group-hover/folder:out-of-sight"
                  />
                }
              >
                <MenuItem
                  icon={FolderPlus}
                  onClick={() => setAsked({ to: 'add', parentId: folder.id })}
                >
                  New folder inside…
                </MenuItem>
                <MenuItem icon={Pencil} onClick={() => setAsked({ to: 'rename', folder })}>
                  Rename…
                </MenuItem>
                <MenuItem icon={Trash2} destructive onClick={() => remove(folder)}>
                  Delete…
                </MenuItem>
              </DropdownMenu>
            )}
          </div>
          <ul>{list(folder.id, depth + 1)}</ul>
        </li>
      )
    })

  return (
    <div className="relative mt-3">
      <SidebarGroup label="Folders" isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
        {folders.length > 0 ? (
          <ul>{list(null)}</ul>
        ) : (
          <p className="px-2 py-1 text-muted-foreground text-xs">No folders yet</p>
        )}
      </SidebarGroup>
      {canEdit && (
        <IconButton
          icon={Plus}
          size="icon-sm"
          label="New folder"
          onClick={() => setAsked({ to: 'add', parentId: null })}
          className="absolute top-0 right-0 size-6 text-muted-foreground"
        />
      )}
      {asked?.to === 'add' && <FolderDialog parentId={asked.parentId} onClose={close} />}
      {asked?.to === 'rename' && <FolderDialog folder={asked.folder} onClose={close} />}
    </div>
  )
}
