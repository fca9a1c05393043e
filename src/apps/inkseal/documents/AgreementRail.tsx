import { Settings2 } from 'lucide-react'
import { Suspense, useState } from 'react'
import { TagDot } from '#core/tags/TagChip.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { ListChoice } from '../parts/listPlace.ts'
import type { AgreementTotals } from '../records/agreements.ts'
import { useInksealFolders } from '../records/folders.ts'
import { useTagColors } from '../tags/tagLooks.ts'
import { FolderTree } from './FolderTree.tsx'
import { railRowClass } from './railRowClass.ts'

const InksealTagManager = lazyView(() => import('../tags/InksealTagManager.tsx'))

interface AgreementRailProps {
  choice: ListChoice
  totals: AgreementTotals | undefined
  onChoose: (choice: ListChoice) => void
}

/** Where agreements are filed: folders, and the tags that run across them. */
export function AgreementRail({ choice, totals, onChoose }: AgreementRailProps) {
  const { currentWorkspace } = useWorkspace()
  const folders = useInksealFolders(currentWorkspace?.id)
  const colorOf = useTagColors()
  const [managesTags, setManagesTags] = useState(false)
  const tags = Object.entries(totals?.tags ?? {}).sort(([a], [b]) => a.localeCompare(b))
  return (
    <aside
      aria-label="Folders and tags"
      className="flex w-48 shrink-0 flex-col gap-5 overflow-y-auto pr-1"
    >
      <FolderTree
        tree={folders.tree}
        counts={totals?.folders}
        activeFolderId={choice.folder ?? null}
        onSelectFolder={(id) => onChoose({ ...choice, folder: id ?? undefined })}
        onCreateFolder={(name, parent_id) => folders.createFolder({ name, parent_id })}
        onRenameFolder={folders.renameFolder}
        onDeleteFolder={async (id) => {
          const undo = await folders.deleteFolder(id)
          if (choice.folder === id) onChoose({ ...choice, folder: undefined })
          return undo
        }}
      />
      <div>
        <h2 className="flex h-7 items-center justify-between pl-7 text-muted-foreground text-xs">
          Tags
          <IconButton
            icon={Settings2}
            size="icon-sm"
            label="Manage tags"
            onClick={() => setManagesTags(true)}
          />
        </h2>
        {tags.map(([tag, count]) => {
          const isActive = choice.tag === tag
          return (
            <button
              key={tag}
              type="button"
              aria-pressed={isActive}
              onClick={() => onChoose({ ...choice, tag: isActive ? undefined : tag })}
              className={cn(railRowClass, 'gap-2.5 pl-8', isActive && 'bg-selected font-medium')}
            >
              <TagDot color={colorOf(tag)} />
              <span className="min-w-0 flex-1 truncate">{tag}</span>
              <span className="text-muted-foreground text-xs tabular-nums">{count}</span>
            </button>
          )
        })}
      </div>
      <Dialog open={managesTags} onOpenChange={setManagesTags} title="Tags">
        <DialogBody className="pb-5">
          <Suspense fallback={<Spinner />}>
            <InksealTagManager />
          </Suspense>
        </DialogBody>
      </Dialog>
    </aside>
  )
}
