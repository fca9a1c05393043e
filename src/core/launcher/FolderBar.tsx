import { SquarePen } from 'lucide-react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import type { GroupDraft } from './GroupDialog.tsx'

/** The user's folders; with none chosen, the apps of all of them are shown. */
export function FolderBar({ onEdit }: { onEdit: (group: GroupDraft) => void }) {
  const { folders, chosenFolder, changeView } = useAppLauncher()
  return (
    <div className="flex flex-wrap items-center gap-2">
      {folders.map((folder) => {
        const chosen = folder === chosenFolder
        return (
          <button
            key={folder.id}
            type="button"
            aria-pressed={chosen}
            onClick={() => changeView({ folderId: chosen ? undefined : folder.id })}
            className={cn(
              'flex h-8 items-center gap-1.5 rounded-md border bg-card px-2.5 transition-colors hover:bg-accent',
              chosen && 'border-ring bg-primary-tint',
            )}
          >
            <span style={{ color: folder.color }}>
              <IconDisplay icon={folder.icon} />
            </span>
            <span className="max-w-40 truncate">{folder.name}</span>
            <span className="text-muted-foreground text-xs tabular-nums">
              {folder.appIds.length}
            </span>
          </button>
        )
      })}
      {chosenFolder && (
        <IconButton
          icon={SquarePen}
          label={`Edit ${chosenFolder.name}`}
          onClick={() => onEdit({ ...chosenFolder, kind: 'folder' })}
        />
      )}
    </div>
  )
}
