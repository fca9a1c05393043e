import { ChevronRight, Ellipsis, Folder as FolderIcon, FolderOpen } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { FolderNode as Folder } from '../records/folders.ts'
import { NameInput } from './NameInput.tsx'
import { railRowClass } from './railRowClass.ts'

interface FolderNodeProps {
  folder: Folder
  depth: number
  activeFolderId: string | null
  counts: Readonly<Record<string, number>>
  onSelect: (id: string) => void
  onRename: (id: string, name: string) => Promise<unknown>
  onDelete: (id: string) => Promise<() => Promise<void>>
  onCreateSub: (parentId: string, name: string) => Promise<unknown>
}

export function FolderNode({ folder, depth, ...tree }: FolderNodeProps) {
  const { activeFolderId, counts, onSelect, onRename, onDelete, onCreateSub } = tree
  const { id, name, color, children } = folder
  const [isOpen, setOpen] = useState(false)
  const [mode, setMode] = useState<'rename' | 'add'>()
  const isActive = id === activeFolderId
  const indent = 8 + 16 * depth
  const Icon = isOpen && children.length > 0 ? FolderOpen : FolderIcon

  // A failure of either is told by the host's own writes.
  const rename = async (next: string) => {
    setMode(undefined)
    if (next === name) return
    await onRename(id, next).then(
      () => toast.success('Folder renamed'),
      () => {},
    )
  }
  const addSub = async (sub: string) => {
    await onCreateSub(id, sub).then(
      () => {
        setMode(undefined)
        setOpen(true)
      },
      () => {},
    )
  }

  return (
    <div>
      <div
        className={cn(railRowClass, isActive && 'bg-selected font-medium')}
        style={{ paddingLeft: indent }}
      >
        <button
          type="button"
          aria-label={isOpen ? `Close ${name}` : `Open ${name}`}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className={cn('-mr-1 shrink-0', children.length === 0 && 'invisible')}
        >
          <ChevronRight
            aria-hidden
            className={cn('size-3.5 transition-transform', isOpen && 'rotate-90')}
          />
        </button>
        {mode === 'rename' ? (
          <NameInput
            label="Folder name"
            name={name}
            savesOnLeave
            onSubmit={rename}
            onCancel={() => setMode(undefined)}
          />
        ) : (
          <>
            <button
              type="button"
              aria-current={isActive || undefined}
              onClick={() => onSelect(id)}
              className="flex h-full min-w-0 flex-1 items-center gap-1.5 text-left"
            >
              <Icon
                aria-hidden
                className="size-4 shrink-0 text-muted-foreground"
                style={{ color: color ?? undefined }}
              />
              <span className="truncate" title={name}>
                {name}
              </span>
            </button>
            <span className="text-muted-foreground text-xs tabular-nums group-focus-within/folder:hidden group-hover/folder:hidden">
              {counts[id]}
            </span>
            <DropdownMenu
              align="end"
              trigger={
                <Button
                  variant="ghost"
                  size="icon-sm"
                  aria-label={`Actions for ${name}`}
                  className="sr-only size-5 group-focus-within/folder:not-sr-only group-focus-within/folder:size-5 group-hover/folder:not-sr-only group-hover/folder:size-5 pointer-coarse:not-sr-only pointer-coarse:size-5 data-popup-open:not-sr-only data-popup-open:size-5"
                >
                  <Ellipsis aria-hidden />
                </Button>
              }
            >
              <MenuItem onClick={() => setMode('rename')}>Rename</MenuItem>
              <MenuItem onClick={() => setMode('add')}>Add Subfolder</MenuItem>
              <MenuItem
                destructive
                onClick={() =>
                  onDelete(id).then(
                    (undo) =>
                      toast.success('Folder deleted', {
                        duration: 10_000,
                        action: { label: 'Undo', onClick: () => void undo().catch(() => {}) },
                      }),
                    () => {},
                  )
                }
              >
                Delete
              </MenuItem>
            </DropdownMenu>
          </>
        )}
      </div>
      {mode === 'add' && (
        <div className="flex" style={{ paddingLeft: indent + 34 }}>
          <NameInput
            label="Subfolder name:"
            onSubmit={addSub}
            onCancel={() => setMode(undefined)}
          />
        </div>
      )}
      {children.length > 0 && (
        <div
          className="grid transition-[grid-template-rows,opacity] duration-160"
          style={{ gridTemplateRows: isOpen ? '1fr' : '0fr', opacity: isOpen ? 1 : 0 }}
          inert={!isOpen}
        >
          <div className="min-h-0 overflow-hidden">
            {children.map((child) => (
              <FolderNode key={child.id} folder={child} depth={depth + 1} {...tree} />
            ))}
          </div>
        </div>
      )}
    </div>
  )
}
