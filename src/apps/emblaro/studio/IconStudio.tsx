/*
 * Shows the suite's apps in a grid that can be searched, where their icons are styled together or
 * singly, replaced, exported and backed up. Styles live in useIconStyles, while replacements are
 * first held here and reach the workspace when they are saved. The grid, the detail dialog, the
 * export and the removal all ask iconOf for an app's icon, so they agree on which one counts. Keys
 * and clicks share one selection, and a click opens the dialog as well.
 */
import { zip } from 'fflate'
import { Archive, Download, Keyboard, RotateCcw, Save } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useAppIconOverrides } from '#core/apps/AppIconOverridesProvider.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { readPicture } from '#core/files/readPicture.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { squarePng, svgFile } from '../parts/drawSvg.ts'
import { asFile } from '../parts/svgSize.ts'
import { AppIconCell } from './AppIcons.tsx'
import { BackupsDialog } from './BackupsDialog.tsx'
import { drawGlyph } from './downloadIconPng.ts'
import { IconDetailDialog } from './IconDetailDialog.tsx'
import { effectiveIcon, type Replacement, useIconChanges } from './iconOverrides.ts'
import { type StudioApp, stylePresets, useIconStyles } from './iconStyles.ts'
import { StyleControls } from './StyleControls.tsx'
import { studioShortcuts, useStudioShortcuts } from './useStudioShortcuts.ts'

/** All apps' icons, to restyle together or one by one, and to replace. */
export default function IconStudio() {
  const { getBrandColor, overrides } = useAppIconOverrides()
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const styles = useIconStyles()
  const saved = useIconChanges()
  // Chosen but not yet saved, by app id. An entry here covers the saved override of the same app
  // until it is saved or forgotten.
  const [replacements, setReplacements] = useState<Readonly<Record<string, Replacement>>>({})
  const [search, setSearch] = useState('')
  const [density, setDensity] = useState<'full' | 'compact'>('full')
  // An id and not the app itself, so it still fits after `apps` is worked out anew with other
  // colours.
  const [selected, setSelected] = useState<string>()
  // Kept apart from `selected`, so the arrow keys can move the selection without opening the
  // dialog, and closing the dialog leaves the cell selected.
  const [isDetail, setDetail] = useState(false)
  const [isBackups, setBackups] = useState(false)
  // Counts apps, not changes: replacing the same icon twice is still one.
  const unsaved = Object.keys(replacements).length
  useDirtyFlag('app-icons', unsaved > 0, 'The icons you chose are not saved yet.')
  const searchField = useRef<HTMLInputElement>(null)
  // Its children have to be the cells alone, in the order of `shown`, because `move` finds a cell
  // by its index.
  const grid = useRef<HTMLDivElement>(null)
  // Replacing icons and taking replacements back depend on this; styling and exporting do not.
  const canEdit = reaches(currentWorkspace?.role, 'editor')

  // The list is kept for as long as getBrandColor is the same function, so a changed brand colour
  // shows up here only when the provider hands out a new one.
  const apps = useMemo(
    () =>
      suiteApps().map(({ id, title, icon, color }): StudioApp => {
        // A colour set for the app in the overrides wins over the one it comes with.
        const brandColor = getBrandColor(id) ?? color
        const brandBgColor = `color-mix(in srgb, ${brandColor} 15%, transparent)`
        return { id, name: title, icon, brandColor, brandBgColor }
      }),
    [getBrandColor],
  )
  // A search of nothing but spaces becomes an empty string, which every name includes, so all apps
  // are shown. Case is ignored on both sides: " MAIL" finds "Mail".
  const shown = apps.filter(({ name }) => name.toLowerCase().includes(search.trim().toLowerCase()))
  // The unsaved choice comes first, then the saved override. With neither, effectiveIcon is called
  // with undefined.
  const iconOf = (appId: string) =>
    effectiveIcon(replacements[appId] ?? overrides.find(({ app_id }) => app_id === appId))
  // Looked up among all apps and not just the shown ones, so an open dialog stays when a search
  // hides its cell.
  const app = apps.find(({ id }) => id === selected)

  // Works from the state at the time of the update, not from the one of this render, so several
  // changes in a row do not undo each other.
  const forget = (appId: string) =>
    setReplacements((held) =>
      Object.fromEntries(Object.entries(held).filter(([id]) => id !== appId)),
    )
  // Goes back one step at a time. An unsaved choice is dropped without asking, as it exists only
  // here, and a saved override of the same app then shows again. It takes a second removal to get
  // rid of that one, and this time it asks.
  const removeReplacement = async (appId: string) => {
    if (replacements[appId]) {
      forget(appId)
      return
    }
    // Only reached without an unsaved choice, so this looks at the saved override. Without one
    // there is nothing to remove and no reason to ask.
    if (iconOf(appId).source === 'default') return
    const isSure = await confirm({
      title: 'Back to the usual icon?',
      description: 'Everyone in this workspace sees it again.',
      confirmLabel: 'Use the usual icon',
    })
    if (isSure) await saved.removeOverride(appId)
  }
  // Takes all apps, whatever the search shows, and uses unsaved replacements too, since it reads
  // them through iconOf. The apps are drawn one after another, and the archive is made once all
  // are done.
  const exportAll = async () => {
    toast.info('Exporting icons...')
    try {
      const files: Record<string, Uint8Array> = {}
      for (const each of apps) {
        const { imageUrl, svgCode } = iconOf(each.id)
        // Stored markup goes through asFile because a browser loads an SVG as a picture only if it
        // names its namespace, which markup meant for a page may lack.
        const drawing = svgCode
          ? asFile(svgCode)
          : await drawGlyph(each, styles.getStyleForIcon(each.id), 512)
        const icon = imageUrl
          ? await readPicture(imageUrl, currentWorkspace?.id ?? '')
          : drawing && svgFile(drawing)
        // An app for which there is nothing to draw is left out of the archive and does not stop
        // the others.
        if (icon) {
          // Brings every kind of icon to the same square. A picture of 1024 by 512 is scaled by
          // 0.5 to 512 by 256 and gets 128 empty pixels above and below.
          const picture = await squarePng(icon, 512)
          files[`${each.id}.png`] = new Uint8Array(await picture.arrayBuffer())
        }
      }
      // The result comes through a callback, after the try block has been left, so its error would
      // not reach the catch below and is reported here.
      zip(files, (error, data) => {
        if (error) toast.error('Export failed')
        else saveFile('app-icons.zip', new Blob([data as Uint8Array<ArrayBuffer>]))
      })
    } catch {
      // One icon that can't be read or drawn ends the whole export: the archive is only begun
      // after the loop, so none is saved with a part of the icons.
      toast.error('Export failed')
    }
  }
  /** The next icon in reading order, or that of the next row. */
  const move = (step: number, isRow = false) => {
    const cells = [...(grid.current?.children ?? [])] as HTMLElement[]
    const top = cells[0]?.offsetTop
    // The style sheet fits in as many columns as the width allows, so they are counted from the
    // layout: the cells at the same height as the first make up a row. With four columns, down
    // leads from index 5 to 9 and up to 1.
    const columns = isRow ? cells.filter((cell) => cell.offsetTop === top).length : 1
    const at = shown.findIndex(({ id }) => id === selected)
    // Without a selection, or when the search hides the selected app, any arrow key starts at the
    // first icon.
    const next = shown[at < 0 ? 0 : at + step * columns]
    // A step past either end, such as to index -1, finds no app. The selection then stays where it
    // is and does not wrap round.
    if (!next) return
    setSelected(next.id)
    // Scrolls only as far as needed, so a cell that is already in full view does not make the grid
    // jump.
    cells[shown.indexOf(next)]?.scrollIntoView({ block: 'nearest' })
  }
  useStudioShortcuts({
    onNewLogo: () => void open('logos'),
    onExport: () => void exportAll(),
    onBackup: () => setBackups(true),
    onFocusSearch: () => searchField.current?.focus(),
    // Does nothing without a selection or without the right to edit; otherwise it takes the same
    // steps as the button in the dialog.
    onDelete: () => selected && canEdit && void removeReplacement(selected),
    onEscape: () => setSelected(undefined),
    onArrowLeft: () => move(-1),
    onArrowRight: () => move(1),
    onArrowUp: () => move(-1, true),
    onArrowDown: () => move(1, true),
  })
  return (
    <div className="flex min-h-0 flex-1">
      <div className="flex min-w-0 flex-1 flex-col">
        <div className="flex flex-wrap items-center gap-2 border-b px-4 py-2.5">
          <SearchField
            ref={searchField}
            label="Search apps"
            value={search}
            onValueChange={setSearch}
            className="w-48 flex-1"
          />
          <SegmentedControl
            label="Density"
            value={density}
            onValueChange={setDensity}
            options={[
              { value: 'full', label: 'Large' },
              { value: 'compact', label: 'Small' },
            ]}
          />
          <Button variant="outline" onClick={exportAll}>
            <Download aria-hidden /> Export
          </Button>
          {canEdit && (
            <Button variant="outline" onClick={() => setBackups(true)}>
              <Archive aria-hidden /> Backups
            </Button>
          )}
          <Popover
            align="end"
            title="Keys"
            trigger={
              <Button variant="ghost" size="icon" aria-label="Keys">
                <Keyboard aria-hidden />
              </Button>
            }
          >
            <dl className="grid w-56 grid-cols-[1fr_auto] gap-y-1.5">
              {studioShortcuts.map(({ keys, label }) => (
                <div key={label} className="contents">
                  <dt>{label}</dt>
                  <dd>
                    <Kbd keys={keys.join('')} />
                  </dd>
                </div>
              ))}
            </dl>
          </Popover>
          {unsaved > 0 && (
            <Button
              onClick={async () => {
                // The choices are let go only after the save has gone through. If it fails they
                // are still held, and the button with their number stays.
                await saved.saveReplacements(replacements)
                setReplacements({})
              }}
            >
              <Save aria-hidden /> Save {unsaved}
            </Button>
          )}
        </div>
        {/* biome-ignore lint/a11y/useSemanticElements: a table has a fixed number of columns. */}
        <div
          ref={grid}
          role="grid"
          aria-label="App icons"
          className={
            density === 'compact'
              ? 'grid min-h-0 flex-1 grid-cols-[repeat(auto-fill,minmax(6rem,1fr))] content-start gap-2 overflow-y-auto p-4'
              : 'grid min-h-0 flex-1 grid-cols-[repeat(auto-fill,minmax(8.5rem,1fr))] content-start gap-3 overflow-y-auto p-4'
          }
        >
          {shown.map((each, index) => (
            <AppIconCell
              key={each.id}
              app={each}
              index={index}
              compact={density === 'compact'}
              isSelected={each.id === selected}
              iconStyle={styles.getStyleForIcon(each.id)}
              effectiveIcon={iconOf(each.id)}
              onSelect={() => {
                // The dialog needs both: it is shown only while an app is selected and the detail
                // is open.
                setSelected(each.id)
                setDetail(true)
              }}
            />
          ))}
        </div>
      </div>
      <aside
        aria-label="Look of all icons"
        className="flex w-64 shrink-0 flex-col gap-4 overflow-y-auto border-l bg-card p-4 max-lg:hidden"
      >
        <div className="flex min-h-7 items-center justify-between">
          <h2 className="font-medium">All icons</h2>
          <Button variant="ghost" size="sm" onClick={styles.resetAll}>
            <RotateCcw aria-hidden /> Reset
          </Button>
        </div>
        <p className="text-muted-foreground text-xs">
          How the icons look that you export. The suite itself keeps its own.
        </p>
        <div className="flex flex-wrap gap-1.5">
          {stylePresets.map((preset) => (
            <Button
              key={preset.id}
              variant="secondary"
              size="sm"
              onClick={() => styles.applyPreset(preset)}
            >
              {preset.label}
            </Button>
          ))}
        </div>
        <StyleControls style={styles.globalStyle} onChange={styles.updateGlobalStyle} />
      </aside>
      {app && isDetail && (
        <IconDetailDialog
          open
          onOpenChange={setDetail}
          app={app}
          iconStyle={styles.getStyleForIcon(app.id)}
          onUpdateStyle={(changed) => styles.updateIconStyle(app.id, changed)}
          onResetStyle={() => styles.resetIconStyle(app.id)}
          hasStyleOverride={app.id in styles.perIconOverrides}
          effectiveIcon={iconOf(app.id)}
          canEdit={canEdit}
          onReplace={(replacement) =>
            setReplacements((held) => ({ ...held, [app.id]: replacement }))
          }
          onRemoveReplacement={() => void removeReplacement(app.id)}
        />
      )}
      {isBackups && (
        <BackupsDialog
          replacements={replacements}
          globalStyle={styles.globalStyle}
          onRestored={(style) => {
            // The reset has to come before the restored style is set, or it would wipe that style
            // out again.
            styles.resetAll()
            styles.updateGlobalStyle(style)
            // Unsaved choices are dropped as well, since they would go on covering the icons that
            // were just restored.
            setReplacements({})
          }}
          onClose={() => setBackups(false)}
        />
      )}
    </div>
  )
}
