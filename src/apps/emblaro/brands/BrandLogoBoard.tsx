/*
 * Shows the brands as searchable tiles grouped by category, and starts the bulk runs that find,
 * choose, copy or import logos. The overrides arrive as a map by brand name, which decides what
 * each tile shows and how many brands count as chosen. A run is handed a RunPlace, through which
 * it saves overrides, reports progress and asks whether it was cancelled. Two refs carry the
 * newest override map and the cancel flag into a run, since it outlives the render in which it
 * began.
 */
import { Download, RefreshCw, Sparkles, Upload, WandSparkles } from 'lucide-react'
import { useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { BrandLogoTile } from './BrandLogoTile.tsx'
import { withOwnBrands } from './brandList.ts'
import { useBrandLogoOverrides } from './brandLogos.ts'
import {
  analyseAllLogos,
  type BulkLogoProgress,
  fillMissingLogos,
  logoServiceName,
  type RunPlace,
  refetchFromLogoService,
  saveDefaultsToAllWorkspaces,
} from './brandRuns.ts'
import { exportLogoArchive, importLogoArchive } from './logoArchives.ts'

/**
 * Keyed by the mode a run reports. A run that reports no mode falls back to the text under none.
 */
const modes = {
  analyze: 'Choosing the best logos',
  logodev: `Fetching from ${logoServiceName}`,
  missing: 'Storing logos',
  none: 'Looking for missing logos',
}

/**
 * Asks for the exact number of matching rows without fetching them, which head does. It is handed
 * to the run that writes defaults into several workspaces, so that the number of choices concerned
 * can be told. A failed query throws instead of passing for zero.
 */
async function countChosen(workspaceIds: readonly string[], brands: readonly string[]) {
  const { count, error } = await supabase
    .from('emblaro_brand_logo_overrides')
    .select('id', { count: 'exact', head: true })
    .in('workspace_id', [...workspaceIds])
    .in('brand_name', [...brands])
  if (error) throw error
  return count ?? 0
}

/** The logos under which the suite shows other companies and their tools. */
export default function BrandLogoBoard() {
  const { overrideMap, query, saveOverride, deleteOverride } = useBrandLogoOverrides()
  const { currentWorkspace, workspaces } = useWorkspace()
  const { user } = useAuth()
  const [search, setSearch] = useState('')
  const [progress, setProgress] = useState<BulkLogoProgress>()
  // A ref, not state: a run keeps the functions of the render that started it, and would never see
  // a later state value.
  const isCancelled = useRef(false)
  /** An import is finished once it has begun. */
  const [canCancel, setCanCancel] = useState(false)
  // The file input is hidden, so the menu item opens it by a click through this ref.
  const archive = useRef<HTMLInputElement>(null)
  const [isBusy, run] = useBusy()
  const canEdit = reaches(currentWorkspace?.role, 'editor')

  // Refreshed on each render, so that isChosen sees logos saved since a run began. With
  // overrideMap read directly, a long run would go on judging by the map from the moment of the
  // click.
  const latest = useRef(overrideMap)
  latest.current = overrideMap

  const place: RunPlace = {
    workspaceId: currentWorkspace?.id,
    userId: user?.id,
    isChosen: (name) => latest.current.has(name),
    saveOverride,
    onProgress: setProgress,
    isCancelled: () => isCancelled.current,
  }
  // Wraps a run as a click handler. The flag is lowered first, because a cancel from an earlier
  // run would otherwise still stand and could stop the new one as soon as it asks.
  const start = (work: (place: RunPlace) => Promise<void>) => () => {
    isCancelled.current = false
    setCanCancel(true)
    run(() => work(place))
  }
  const sought = search.trim().toLowerCase()
  // Brands beyond the list are counted too, so the number chosen can't exceed the total. With 100
  // listed brands and 5 overrides, 2 of them for unlisted names, the toolbar says 5 of 102.
  const brands = withOwnBrands(overrideMap.keys())
  // An empty search is contained in every name, so it shows all brands.
  const shown = brands.filter(({ name }) => name.toLowerCase().includes(sought))
  // Groups keep the order in which their category first appears, and brands keep theirs within a
  // group. Unlisted brands carry the category Other, so they join the end of that group wherever
  // it stands.
  const groups = Map.groupBy(shown, ({ category }) => category)
  // The run over all workspaces gets just those in which the user's role reaches editor.
  const editable = workspaces.filter(({ role }) => reaches(role, 'editor')).map(({ id }) => id)
  return (
    <div className="flex flex-col gap-5">
      <Toolbar>
        <SearchField label="Search brands" value={search} onValueChange={setSearch} />
        <p className="text-muted-foreground">
          {overrideMap.size} of {brands.length} chosen for this workspace
        </p>
        {/* What was chosen isn't missing, and whoever replaces it is told how much that is. */}
        {canEdit && query.data && (
          <DropdownMenu
            align="end"
            trigger={
              <Button variant="outline" busy={isBusy} className="ml-auto">
                <WandSparkles aria-hidden /> All logos
              </Button>
            }
          >
            <MenuItem icon={Sparkles} onClick={start(fillMissingLogos)}>
              Find missing logos
            </MenuItem>
            <MenuItem icon={WandSparkles} onClick={start(analyseAllLogos)}>
              Choose the best for all
            </MenuItem>
            <MenuItem icon={RefreshCw} onClick={start(refetchFromLogoService)}>
              Fetch all from {logoServiceName}
            </MenuItem>
            <MenuSeparator />
            <MenuItem
              onClick={start((here) => saveDefaultsToAllWorkspaces(here, editable, countChosen))}
            >
              Defaults into all my workspaces
            </MenuItem>
            <MenuItem icon={Upload} onClick={() => archive.current?.click()}>
              Import a ZIP archive
            </MenuItem>
          </DropdownMenu>
        )}
        <Button
          variant="outline"
          className={canEdit && query.data ? undefined : 'ml-auto'}
          onClick={() =>
            exportLogoArchive(
              currentWorkspace?.id ?? '',
              new Map(Array.from(overrideMap, ([name, row]) => [name, row.selected_url])),
            )
          }
        >
          <Download aria-hidden /> Export
        </Button>
        <input
          ref={archive}
          type="file"
          accept=".zip"
          hidden
          aria-label="Archive of logos"
          onChange={(event) => {
            const [file] = event.target.files ?? []
            // Cleared after the file was taken out, so that picking the same archive again still
            // fires a change event.
            event.target.value = ''
            setCanCancel(false)
            if (file) run(() => importLogoArchive(file, place))
          }}
        />
      </Toolbar>
      {progress && (
        <div className="flex items-end gap-3 rounded-lg border bg-card p-3">
          <Progress
            className="flex-1"
            label={`${modes[progress.mode ?? 'none']}${progress.currentBrand && `: ${progress.currentBrand}`}`}
            value={progress.done}
            max={progress.total}
            valueText={`${progress.done} of ${progress.total}`}
          />
          {canCancel && (
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                // Raises the flag and no more: the run ends when it next asks isCancelled, and
                // what it has saved by then isn't undone here.
                isCancelled.current = true
              }}
            >
              Cancel
            </Button>
          )}
        </div>
      )}
      {query.error && !query.data && <LoadFailure error={query.error} onRetry={query.refetch} />}
      {Array.from(groups, ([category, brands]) => (
        <section key={category}>
          <h2 className="mb-2 font-medium text-muted-foreground">{category}</h2>
          <div className="grid grid-cols-[repeat(auto-fill,minmax(6.5rem,1fr))] gap-2">
            {brands.map((brand) => (
              <BrandLogoTile
                key={brand.name}
                brand={brand}
                override={overrideMap.get(brand.name)}
                onSave={saveOverride}
                onRemove={deleteOverride}
              />
            ))}
          </div>
        </section>
      ))}
      {shown.length === 0 && (
        <p className="py-10 text-center text-muted-foreground">No brand is called so.</p>
      )}
    </div>
  )
}
