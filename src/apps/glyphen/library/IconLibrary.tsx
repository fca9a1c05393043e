/*
 * Shows the icon library: collections on the left, a searchable grid in the middle, and details of
 * the clicked icon on the right. One filter config of collections and style drives it all: it
 * narrows the loaded names to a list, which the search then filters by style and query. Sidebar,
 * style switch and presets all change that config. A manual change also clears the active preset,
 * whereas applying a preset sets the config and marks the preset as active. Clicked icons can be
 * put into a palette or the brand set.
 */
import { useQuery } from '@tanstack/react-query'
import { FolderPlus, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { readIconNames } from '#core/icons/catalogue.ts'
import { moveInGrid } from '#core/icons/gridKeys.ts'
import { IconDetails } from '#core/icons/IconDetails.tsx'
import { useCollections } from '#core/icons/IconTab.tsx'
import { useIconCache } from '#core/icons/iconCache.ts'
import { IconGridButton } from '#core/icons/iconCells.tsx'
import { useBrandIcons } from '#core/icons/iconPreferences.ts'
import { useIconSearch } from '#core/icons/iconSearch.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { MoreBelow } from '#core/ui/MoreBelow.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useIconPalettes } from '../palettes/iconPalettes.ts'
import { CollectionList } from './CollectionList.tsx'
import { DisplayMenu } from './DisplayMenu.tsx'
import { type PresetConfig, useIconPresets } from './iconPresets.ts'
import { PresetsMenu, SavePresetDialog } from './PresetsMenu.tsx'

/**
 * The values go into config.style unchanged, so each must be a valid StyleFilter. As const keeps
 * them as literal types instead of plain strings, and the control below gets a mutable copy of the
 * readonly tuple.
 */
const styles = [
  { value: 'all', label: 'All' },
  { value: 'outline', label: 'Outline' },
  { value: 'solid', label: 'Solid' },
  { value: 'duotone', label: 'Duotone' },
] as const

/** Everything that comes along, by collection, style and name. */
export default function IconLibrary() {
  // The empty default lets the sidebar render while the collections are loading; it then shows
  // just "All collections".
  const { data: collections = [] } = useCollections()
  // The names never go stale, so mounting the library again uses those still held by the query
  // cache instead of reading them anew. After an error, the retry button calls refetch.
  const names = useQuery({
    queryKey: ['icon-names'],
    queryFn: readIconNames,
    staleTime: Number.POSITIVE_INFINITY,
  })
  // Shared with the sidebar, which starts downloads on it, while this component shows their
  // progress.
  const cache = useIconCache()
  const presets = useIconPresets()
  // The initializer runs on the first render only. It takes the filter of the active preset, or
  // everything if no preset has that id. Later changes of the active id do not touch config by
  // themselves, so whoever applies a preset must set both.
  const [config, setConfig] = useState<PresetConfig>(
    () => presets.getPreset(presets.activePresetId)?.config ?? { style: 'all' },
  )
  // Full name of the icon in the details panel; undefined closes the panel. It is independent of
  // the filter, so the panel stays open when the icon drops out of the grid.
  const [chosen, setChosen] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  // Joins the names of the wanted collections in the order of config.collections, or of all in the
  // order of the map. For ['lucide', 'tabler'] the lucide names come first. An id that the map
  // lacks adds nothing, and before the names have loaded the list is empty. The memo keeps the
  // same array between renders until the collections or the names change.
  const list = useMemo(
    () =>
      (config.collections ?? [...(names.data?.keys() ?? [])]).flatMap(
        (id) => names.data?.get(id) ?? [],
      ),
    [config.collections, names.data],
  )
  // Count, grid and further loading below also wait for names.data, so the search over a list that
  // is still empty is not presented as a result.
  const search = useIconSearch({ cachedIcons: list, styleFilter: config.style, debounceMs: 80 })
  // An 'error' status replaces the bar with its message, 'complete' fills it to 100 and shows the
  // total, and any other status passes null as the value with "…" as the text.
  const progress = cache.downloadProgress

  // Every manual change of the filter goes through here. It also clears the active preset, since
  // otherwise the menu would go on naming a preset whose filter is no longer the one in use.
  const filter = (next: PresetConfig) => {
    setConfig(next)
    presets.clearActivePreset()
  }
  return (
    <div className="flex min-h-0 flex-1 max-md:flex-col">
      <aside className="w-60 shrink-0 overflow-y-auto border-r p-3 max-md:hidden">
        <CollectionList
          collections={collections}
          selected={config.collections ?? []}
          onSelect={(id) => filter({ ...config, collections: id ? [id] : undefined })}
          cache={cache}
        />
        {progress && (
          <div role="status" className="mt-3 rounded-md border bg-card p-2 text-xs">
            {progress.status === 'error' ? (
              <span className="text-destructive">{progress.error}</span>
            ) : (
              <Progress
                label={`Icons of ${progress.collectionId}`}
                value={progress.status === 'complete' ? 100 : null}
                valueText={progress.status === 'complete' ? writeFigure(progress.total) : '…'}
              />
            )}
          </div>
        )}
      </aside>
      <div className="flex min-w-0 flex-1 flex-col">
        <div className="flex flex-wrap items-center gap-2 border-b px-4 py-2.5">
          <SearchField
            autoFocus
            label="Search icons"
            value={search.query}
            onValueChange={search.setQuery}
            className="min-w-40 flex-1"
          />
          <SegmentedControl
            label="Style"
            options={[...styles]}
            value={config.style}
            onValueChange={(style) => filter({ ...config, style })}
          />
          <PresetsMenu
            presets={presets.presets}
            activePresetId={presets.activePresetId}
            onApplyPreset={(preset) => {
              // Calls setConfig rather than filter, because filter would clear the active preset.
              // The config is replaced as a whole, so a preset without collections lifts an
              // earlier limit to some.
              setConfig(preset.config)
              presets.setActivePreset(preset.id)
            }}
            onDeletePreset={presets.deletePreset}
            onClearPreset={presets.clearActivePreset}
            onCreatePreset={() => setSaving(true)}
          />
          <DisplayMenu />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it. */}
        <div onKeyDown={moveInGrid} className="min-h-0 flex-1 overflow-y-auto p-4">
          {names.error && <LoadFailure error={names.error} onRetry={names.refetch} />}
          {names.isLoading && (
            <div className="grid h-40 place-items-center">
              <Spinner />
            </div>
          )}
          {names.data && (
            <p className="mb-3 text-muted-foreground text-xs tabular-nums">
              {writeFigure(search.totalCount)} icons
            </p>
          )}
          {names.data &&
            search.totalCount === 0 &&
            (config.collections || config.style !== 'all') && (
              <Button
                variant="outline"
                onClick={() => filter({ ...config, collections: undefined, style: 'all' })}
              >
                Search all collections and styles
              </Button>
            )}
          <div className="grid grid-cols-[repeat(auto-fill,minmax(5.5rem,1fr))] gap-1">
            {(names.data ? search.icons : []).map((icon) => (
              <IconGridButton
                key={icon}
                icon={icon}
                showsName
                searchQuery={search.query}
                isFocused={icon === chosen}
                onClick={() => setChosen(icon)}
              />
            ))}
          </div>
          {names.data && search.hasMore && <MoreBelow onSeen={search.loadMore} />}
        </div>
      </div>
      {chosen && (
        <aside
          aria-label="Icon"
          className="flex w-72 shrink-0 flex-col gap-3 overflow-y-auto border-l bg-card p-3 max-md:max-h-1/2 max-md:w-full max-md:border-t max-md:border-l-0"
        >
          <div className="flex items-center justify-between">
            <GatherMenu icon={chosen} />
            <IconButton
              icon={X}
              label="Close"
              size="icon-sm"
              onClick={() => setChosen(undefined)}
            />
          </div>
          <IconDetails icon={chosen} onPreview={setChosen} />
        </aside>
      )}
      {isSaving && (
        <SavePresetDialog
          config={config}
          onClose={() => setSaving(false)}
          onSave={(name, description, icon) => {
            // Saves the filter as it stands, then marks the new preset as active by the id that
            // createPreset returns. The config needs no change, as it is already the one that was
            // saved.
            const { id } = presets.createPreset(name, description, icon, config)
            presets.setActivePreset(id)
          }}
        />
      )}
    </div>
  )
}

/** Puts an icon into a palette, or among those of the house. */
function GatherMenu({ icon }: { icon: string }) {
  // The menu reads palettes and brand icons from their hooks, so it needs only the icon's name.
  // Entries that already hold the icon are disabled.
  const { palettes, addIconToPalette, isIconInPalette, createPalette } = useIconPalettes()
  const { brandIcons, addIcon } = useBrandIcons()
  return (
    <DropdownMenu
      trigger={
        <Button variant="outline" size="sm">
          <FolderPlus aria-hidden /> Add to
        </Button>
      }
    >
      {palettes.map(({ id, name }) => (
        <MenuItem
          key={id}
          disabled={isIconInPalette(id, icon)}
          onClick={() => {
            // The palette is addressed by id; its name serves only for the label and the message.
            addIconToPalette(id, icon)
            toast.success(`Added to ${name}`)
          }}
        >
          {name}
        </MenuItem>
      ))}
      <MenuItem
        onClick={() => {
          // The palette has to exist before the icon can go in, so the id that createPalette
          // returns is used for the second call. The message takes the returned name as well.
          const { id, name } = createPalette('My icons')
          addIconToPalette(id, icon)
          toast.success(`Added to ${name}`)
        }}
      >
        A new palette
      </MenuItem>
      <MenuSeparator />
      <MenuItem
        disabled={brandIcons.includes(icon) || brandIcons.length >= 24}
        onClick={() => {
          // Adds to the same brand set that useBrandIcons provides to the brand icon editor.
          addIcon(icon)
          toast.success('Added to the brand icons')
        }}
      >
        Brand icons
      </MenuItem>
    </DropdownMenu>
  )
}
