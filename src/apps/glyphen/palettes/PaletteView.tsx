import { FolderHeart, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { CollectionIcon } from '#core/icons/CollectionIcon.tsx'
import { IconDetails } from '#core/icons/IconDetails.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SortableGrid } from '#core/ui/SortableGrid.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useIconPalettes } from './iconPalettes.ts'
import { PaletteList } from './PaletteList.tsx'

/** The icons that somebody gathered, in an order of their own. */
export default function PaletteView() {
  const store = useIconPalettes()
  const [selected, setSelected] = useState<string>()
  const [icon, setIcon] = useState<string>()
  const palette = store.getPalette(selected ?? '') ?? store.palettes[0]

  const remove = (id: string) => {
    const at = store.palettes.findIndex((other) => other.id === id)
    const gone = store.palettes[at]
    store.deletePalette(id)
    toast.success('Palette deleted', {
      action: gone && { label: 'Undo', onClick: () => store.restorePalette(gone, at) },
    })
  }
  return (
    <div className="flex min-h-0 flex-1 max-md:flex-col">
      <aside className="w-60 shrink-0 overflow-y-auto border-r p-3 max-md:max-h-1/3 max-md:w-full max-md:border-r-0 max-md:border-b">
        <PaletteList
          palettes={store.palettes}
          selectedPaletteId={palette?.id}
          onSelectPalette={(id) => {
            setSelected(id)
            setIcon(undefined)
          }}
          onCreatePalette={(name) => setSelected(store.createPalette(name).id)}
          onDeletePalette={remove}
          onRenamePalette={store.renamePalette}
        />
      </aside>
      <div className="min-w-0 flex-1 overflow-y-auto p-4">
        {palette && palette.icons.length > 0 ? (
          <SortableGrid
            items={palette.icons}
            onReorder={(from, to) => store.reorderPaletteIcons(palette.id, from, to)}
            className="grid w-fit grid-cols-6 gap-1.5 sm:grid-cols-8 lg:grid-cols-10 xl:grid-cols-12"
          >
            {(name, handle) => (
              <button
                {...handle}
                type="button"
                aria-label={name}
                title={name}
                onClick={() => setIcon(name)}
                className={cn(
                  'grid size-10 place-items-center rounded-md border bg-card hover:bg-accent',
                  name === icon && 'ring-2 ring-ring',
                )}
              >
                <CollectionIcon name={name} className="size-5" />
              </button>
            )}
          </SortableGrid>
        ) : (
          <EmptyState
            icon={FolderHeart}
            title={palette ? 'This palette is empty' : 'No palettes yet'}
            description="Choose an icon in the library and add it to a palette."
          />
        )}
      </div>
      {palette && icon && (
        <aside
          aria-label="Icon"
          className="w-72 shrink-0 overflow-y-auto border-l bg-card p-3 max-md:max-h-1/2 max-md:w-full max-md:border-t max-md:border-l-0"
        >
          <IconDetails icon={icon} onPreview={setIcon} />
          {palette.icons.includes(icon) && (
            <Button
              variant="outline"
              className="mt-4 w-full"
              onClick={() => {
                store.removeIconFromPalette(palette.id, icon)
                setIcon(undefined)
              }}
            >
              <Trash2 aria-hidden /> Remove from palette
            </Button>
          )}
        </aside>
      )}
    </div>
  )
}
