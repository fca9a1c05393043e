import { MoreHorizontal, Plus } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { IconPalette } from './iconPalettes.ts'

interface PaletteListProps {
  palettes: readonly IconPalette[]
  selectedPaletteId: string | undefined
  onSelectPalette: (id: string) => void
  onCreatePalette: (name: string) => void
  onDeletePalette: (id: string) => void
  onRenamePalette: (id: string, name: string) => void
}

export function PaletteList({
  palettes,
  selectedPaletteId,
  onSelectPalette,
  onCreatePalette,
  onDeletePalette,
  onRenamePalette,
}: PaletteListProps) {
  const [name, setName] = useState<string>()
  const [renamed, setRenamed] = useState<string>()
  const rename = ({ id, name }: IconPalette, text: string) => {
    setRenamed(undefined)
    if (!text.trim() || text.trim() === name) return
    onRenamePalette(id, text.trim())
    toast.success('Palette renamed')
  }
  return (
    <>
      <div className="flex items-center justify-between pb-1 pl-2">
        <h2 className="font-medium">Palettes</h2>
        <IconButton icon={Plus} label="Create palette" size="icon-sm" onClick={() => setName('')} />
      </div>
      {palettes.length === 0 && (
        <p className="px-2 text-muted-foreground">Create your first palette</p>
      )}
      <ul className="flex flex-col gap-0.5">
        {palettes.map((palette) => (
          <li
            key={palette.id}
            className={cn(
              'flex h-9 items-center gap-1 rounded-md pr-1 hover:bg-accent',
              palette.id === selectedPaletteId && 'bg-accent font-medium',
            )}
          >
            {renamed === palette.id ? (
              <Input
                autoFocus
                aria-label="Palette name"
                defaultValue={palette.name}
                onFocus={(event) => event.target.select()}
                onBlur={(event) => rename(palette, event.target.value)}
                onKeyDown={(event) => {
                  if (event.key === 'Enter') event.currentTarget.blur()
                }}
                className="ml-1 h-7 min-w-0 flex-1"
              />
            ) : (
              <button
                type="button"
                aria-current={palette.id === selectedPaletteId}
                onClick={() => onSelectPalette(palette.id)}
                className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md pl-2 text-left"
              >
                <span className="min-w-0 flex-1 truncate">{palette.name}</span>
                <Badge>{palette.icons.length}</Badge>
              </button>
            )}
            <DropdownMenu
              align="end"
              trigger={
                <IconButton
                  icon={MoreHorizontal}
                  label={`Actions for ${palette.name}`}
                  size="icon-sm"
                />
              }
            >
              <MenuItem onClick={() => setTimeout(() => setRenamed(palette.id))}>Rename</MenuItem>
              <MenuItem destructive onClick={() => onDeletePalette(palette.id)}>
                Delete
              </MenuItem>
            </DropdownMenu>
          </li>
        ))}
      </ul>
      {name !== undefined && (
        <FormDialog
          title="Create Palette"
          description="Create a new icon palette to organize your icons."
          size="sm"
          submitLabel="Create"
          onClose={() => setName(undefined)}
          onSubmit={async () => {
            if (!name.trim()) {
              toast.error('Please enter a name')
              return { name: 'Please enter a name' }
            }
            onCreatePalette(name.trim())
            toast.success('Palette created!')
          }}
        >
          <Input
            name="name"
            aria-label="Palette name"
            placeholder="Palette name..."
            value={name}
            onValueChange={setName}
          />
        </FormDialog>
      )}
    </>
  )
}
