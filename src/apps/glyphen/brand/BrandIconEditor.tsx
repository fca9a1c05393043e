/*
 * Lets somebody arrange, remove and add the icons of the brand set, which useBrandIcons holds. The
 * editor keeps no copy of the list: each action goes through a function of that hook, and the grid
 * is drawn from the list it returns. Adding goes through a search dialog that hands one icon name
 * back and is then closed. The dialog receives the present list as well, so that it can mark icons
 * that are already in the set.
 */
import { Plus, RotateCcw, X } from 'lucide-react'
import { useState } from 'react'
import { CollectionIcon } from '#core/icons/CollectionIcon.tsx'
import { moveInGrid } from '#core/icons/gridKeys.ts'
import { IconGridButton } from '#core/icons/iconCells.tsx'
import { mostBrandIcons, useBrandIcons } from '#core/icons/iconPreferences.ts'
import { ownName, useIconSearch } from '#core/icons/iconSearch.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { MoreBelow } from '#core/ui/MoreBelow.tsx'
import { Section } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SortableGrid } from '#core/ui/SortableGrid.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'

/** The icons that the picker offers first, as those of the house. */
export default function BrandIconEditor() {
  // The rest object gathers the functions of the hook, so set.addIcon, set.removeIcon,
  // set.reorderIcons and set.resetToDefault below all act on the same stored list.
  const { brandIcons, isCustomized, ...set } = useBrandIcons()
  // The dialog is mounted only while this is true, so the component state inside it is dropped on
  // closing.
  const [isAdding, setAdding] = useState(false)
  return (
    <Section
      title="Brand Icons"
      description='Define the icons that appear in the "Brand" section of the icon picker'
      actions={
        <>
          {isCustomized && (
            <Button variant="outline" onClick={set.resetToDefault}>
              <RotateCcw aria-hidden /> Reset
            </Button>
          )}
          <Button disabled={brandIcons.length >= mostBrandIcons} onClick={() => setAdding(true)}>
            <Plus aria-hidden /> Add Icon
          </Button>
        </>
      }
    >
      {brandIcons.length === 0 ? (
        <EmptyHint
          icon={Plus}
          title="No brand icons configured"
          hint="Add icons to customize your brand set"
        />
      ) : (
        <SortableGrid
          items={brandIcons}
          onReorder={set.reorderIcons}
          className="grid grid-cols-[repeat(auto-fill,3.5rem)] gap-2"
        >
          {(icon, handle) => (
            <div className="group relative size-14">
              <button
                {...handle}
                type="button"
                aria-label={ownName(icon)}
                title={ownName(icon)}
                className="grid size-full cursor-grab place-items-center rounded-lg border bg-card"
              >
                <CollectionIcon name={icon} className="size-7" />
              </button>
              <button
                type="button"
                aria-label={`Remove ${ownName(icon)}`}
                onClick={() => set.removeIcon(icon)}
                className="absolute -top-1.5 -right-1.5 grid size-5 place-items-center rounded-full border bg-popover not-group-hover:out-of-sight"
              >
                <X aria-hidden className="size-3" />
              </button>
            </div>
          )}
        </SortableGrid>
      )}
      <p className="flex justify-between text-muted-foreground text-xs">
        <span>
          {brandIcons.length} / {mostBrandIcons} icons{isCustomized && ' • Customized'}
        </span>
        <span>Drag to reorder • Click X to remove</span>
      </p>
      {isAdding && (
        <AddIconDialog
          brandIcons={brandIcons}
          onClose={() => setAdding(false)}
          onAdd={(icon) => {
            // One icon is added for each opening of the dialog. Because it closes afterwards, the
            // Add Icon button, which is disabled once the list has mostBrandIcons entries, checks
            // the limit again before the next one.
            set.addIcon(icon)
            setAdding(false)
          }}
        />
      )}
    </Section>
  )
}

/**
 * What the editor and its dialog exchange: the list goes in, and a single name or a wish to close
 * comes out.
 */
interface AddIconDialogProps {
  /**
   * Read only to find duplicates; the dialog does not change it.
   */
  brandIcons: readonly string[]
  /**
   * Receives the full icon name as the search returned it, which is the same form that brandIcons
   * holds.
   */
  onAdd: (icon: string) => void
  onClose: () => void
}

/**
 * Searches and offers icons, but stores nothing itself. It is drawn permanently open, so it
 * disappears only when the parent stops rendering it through onClose or onAdd.
 */
function AddIconDialog({ brandIcons, onAdd, onClose }: AddIconDialogProps) {
  // The grid below has six columns, and 48 is a multiple of that: 48 / 6 = 8 full rows. The short
  // debounce keeps fast typing from starting a search at each key.
  const search = useIconSearch({ limit: 48, debounceMs: 80 })
  return (
    <Dialog open onOpenChange={onClose} title="Add Icon to Brand" size="sm" isLive>
      <DialogBody className="pb-5">
        <SearchField
          autoFocus
          label="Search icons..."
          value={search.query}
          onValueChange={search.setQuery}
          className="w-full"
        />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it. */}
        <div onKeyDown={moveInGrid} className="h-72 overflow-y-auto p-0.5">
          {search.isLoading && (
            <div className="grid h-full place-items-center">
              <Spinner />
            </div>
          )}
          {!search.isLoading && search.icons.length === 0 && (
            <p className="py-10 text-center text-muted-foreground">
              {search.error ?? 'Type to search icons...'}
            </p>
          )}
          <div className="grid grid-cols-6 justify-items-center gap-1">
            {search.icons.map((icon) => {
              // An icon that is already in the set stays visible but disabled, so it can't be
              // added twice from here, and its title says why.
              const isThere = brandIcons.includes(icon)
              return (
                <IconGridButton
                  key={icon}
                  icon={icon}
                  disabled={isThere}
                  title={isThere ? 'Already added' : ownName(icon)}
                  onClick={() => onAdd(icon)}
                />
              )
            })}
          </div>
          {search.hasMore && <MoreBelow onSeen={search.loadMore} />}
        </div>
      </DialogBody>
    </Dialog>
  )
}
