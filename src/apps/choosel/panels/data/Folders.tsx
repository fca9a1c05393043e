import { Folder, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import type { AppLauncherState } from '#core/launcher/AppLauncherProvider.tsx'
import { confirmDelete } from '#core/launcher/confirmDelete.ts'
import {
  FOLDER_COLORS,
  FOLDER_ICONS,
  FOLDER_LIMIT,
  type LauncherFolder,
} from '#core/launcher/folders.ts'
import { ColorChoice, IconChoice } from '#core/launcher/SwatchChoice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { plural } from '#lib/text.ts'
import { SettingsCard, SettingsSectionHeader } from '../../parts/SettingsCard.tsx'

type FoldersProps = Pick<
  AppLauncherState,
  | 'folders'
  | 'createFolder'
  | 'deleteFolder'
  | 'renameFolder'
  | 'updateFolderIcon'
  | 'updateFolderColor'
>

function FolderRow({
  folder,
  deleteFolder,
  renameFolder,
  updateFolderIcon,
  updateFolderColor,
}: Omit<FoldersProps, 'folders' | 'createFolder'> & { folder: LauncherFolder }) {
  const { id, icon, color, appIds } = folder
  const [typed, setTyped] = useState<string>()

  const keepName = () => {
    const name = typed?.trim()
    if (name && name !== folder.name) renameFolder(id, name)
    setTyped(undefined)
  }
  const remove = async () => {
    if (await confirmDelete('folder', folder.name)) deleteFolder(id)
  }

  return (
    <li className="flex items-center gap-2">
      <Popover
        trigger={
          <Button
            variant="outline"
            size="icon"
            aria-label={`Icon and color of ${folder.name}`}
            style={{ color }}
          >
            <IconDisplay icon={icon} />
          </Button>
        }
        className="flex w-60 flex-col gap-3"
      >
        <IconChoice
          options={FOLDER_ICONS}
          value={icon}
          onChange={(next) => updateFolderIcon(id, next)}
        />
        <ColorChoice
          options={FOLDER_COLORS}
          value={color}
          onChange={(next) => updateFolderColor(id, next)}
        />
      </Popover>
      <Input
        aria-label="Folder name"
        value={typed ?? folder.name}
        maxLength={40}
        onValueChange={setTyped}
        onBlur={keepName}
        onKeyDown={(event) => event.key === 'Enter' && keepName()}
        className="flex-1"
      />
      <span className="w-16 text-right text-muted-foreground text-xs">
        {plural(appIds.length, 'app')}
      </span>
      <IconButton icon={Trash2} label={`Delete ${folder.name}`} onClick={remove} />
    </li>
  )
}

export function Folders({ folders, createFolder, ...actions }: FoldersProps) {
  return (
    <SettingsCard>
      <SettingsSectionHeader
        icon={Folder}
        title="Folders"
        description="Put apps into them in the launcher, with the menu on each app"
      />
      {folders.length > 0 && (
        <ul className="flex flex-col gap-2">
          {folders.map((folder) => (
            <FolderRow key={folder.id} folder={folder} {...actions} />
          ))}
        </ul>
      )}
      <Button
        variant="outline"
        size="sm"
        className="self-start"
        disabled={folders.length >= FOLDER_LIMIT}
        onClick={() =>
          createFolder({
            name: 'New folder',
            icon: 'folder',
            color: FOLDER_COLORS[folders.length % FOLDER_COLORS.length]!,
            appIds: [],
          })
        }
      >
        <Plus aria-hidden /> New folder
      </Button>
    </SettingsCard>
  )
}
