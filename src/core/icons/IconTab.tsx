/*
 * Lets the reader search the icon collections and choose one in a colour. A single step state
 * decides what is seen: the grid, the details of an icon, or the choice of a colour. The query
 * comes from the parent and is passed into the search hook, while collection and style are kept in
 * the icon preferences. A chosen icon is noted as recent and written together with the last colour
 * into one string for the parent. Outside collections replace the grid with a view of their own,
 * which reports its choice directly.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { AdvancedColorPicker } from '#core/ui/AdvancedColorPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { MoreBelow } from '#core/ui/MoreBelow.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { readBoolean, readText } from '#lib/read.ts'
import { CollectionIcon } from './CollectionIcon.tsx'
import { readCollections } from './catalogue.ts'
import { FurtherIcons, useFurtherCollections } from './FurtherIcons.tsx'
import { moveInGrid } from './gridKeys.ts'
import { IconDetails } from './IconDetails.tsx'
import { IconGridButton } from './iconCells.tsx'
import { writeNamedIcon } from './iconNames.ts'
import { useBrandIcons, useIconPreferences } from './iconPreferences.ts'
import { type StyleFilter, useIconSearch } from './iconSearch.ts'

/** Whether every chosen icon is asked for its colour; otherwise it gets that of the last one. */
const askEveryTime = deviceRecord<boolean>({
  key: 'orvane-icon-ask-every-time',
  read: (stored) => readBoolean(stored, false),
})
/** Empty for the colour of the text. */
const lastColor = deviceRecord<string>({
  key: 'orvane-last-icon-color',
  read: (stored) => readText(stored, ''),
})

/**
 * The list is treated as fresh for good, so users of this hook share one cached answer.
 */
export const useCollections = () =>
  useQuery({ queryKey: ['icon-collections'], queryFn: readCollections, staleTime: Infinity })

export const styleOptions: { value: StyleFilter; label: string }[] = [
  { value: 'all', label: 'All styles' },
  { value: 'outline', label: 'Outline' },
  { value: 'solid', label: 'Solid' },
  { value: 'duotone', label: 'Duotone' },
]

/**
 * Serves both the collections at hand and the outside ones; the number of icons is shown beside
 * the name.
 */
const optionOf = ({ id, name, count }: { id: string; name: string; count: number }) => ({
  value: id,
  label: name,
  detail: writeFigure(count),
})

interface IconTabProps {
  query: string
  /** The icons of the house alone. */
  isBrand?: boolean
  onChoose: (icon: string) => void
}

/** Icons of the collections, in a colour of one's own. */
export function IconTab({ query, isBrand, onChoose }: IconTabProps) {
  const { data: collections = [] } = useCollections()
  // An outside collection whose id is at hand already is left out, so an id isn't offered from
  // both sources. With "mdi" here and "mdi" and "tabler" outside, "tabler" remains.
  const further = useFurtherCollections().filter(
    ({ id }) => !collections.some((collection) => collection.id === id),
  )
  const { favorites, recent, settings, updateSettings, addToRecent, addToRecentColors } =
    useIconPreferences()
  const { brandIcons } = useBrandIcons()
  const asks = useDeviceRecord(askEveryTime)
  // The record stores an empty string for the colour of the text; from here on that is undefined,
  // so the fallbacks with ?? work.
  const color = useDeviceRecord(lastColor) || undefined
  // Undefined shows the grid. In the colour step an empty icon means that just the colour is being
  // set, with no icon waiting for it.
  const [step, setStep] = useState<{ icon: string; is: 'details' | 'color' }>()
  // Undefined for all collections, for an outside one, and until the list has loaded.
  const chosen = collections.find(({ id }) => id === settings.collection)
  // The brand tab searches its own list and ignores the collection and style settings, whose
  // selects it doesn't show either.
  const search = useIconSearch({
    collection: isBrand ? undefined : chosen?.id,
    styleFilter: isBrand ? 'all' : settings.style,
    cachedIcons: isBrand ? brandIcons : undefined,
    debounceMs: 80,
  })
  const { setQuery } = search
  // The search hook holds its own query, so the parent's text has to be copied into it on each
  // change.
  useEffect(() => setQuery(query), [query, setQuery])

  // The one way in which an icon from the grid or the details leaves this tab. The recent lists
  // are updated before the parent is told, since that may close the picker. With no colour the
  // written icon has no primary colour and takes that of the text.
  const take = (iconName: string) => {
    addToRecent(iconName)
    if (color) addToRecentColors(color)
    onChoose(writeNamedIcon({ iconName, primaryColor: color }))
  }
  // With asking turned on the icon waits in the colour step, and its button there calls take. The
  // details use this function too, so they lead to the same question.
  const choose = (icon: string) => (asks ? setStep({ icon, is: 'color' }) : take(icon))

  // The steps return early, so hooks have to stay above this line.
  if (step?.is === 'details') {
    return (
      <IconDetails
        icon={step.icon}
        onPreview={(icon) => setStep({ icon, is: 'details' })}
        onChoose={choose}
        onBack={() => setStep(undefined)}
        className="max-h-80 overflow-y-auto p-0.5"
      />
    )
  }
  // What remains is the colour step. The picker writes straight into the device record, so a new
  // colour is kept even when the reader goes back without using the icon.
  if (step) {
    return (
      <div className="flex flex-col gap-3">
        <div className="flex items-center gap-3">
          {step.icon && <CollectionIcon name={step.icon} style={{ color }} className="size-8" />}
          <Button variant="ghost" size="sm" disabled={!color} onClick={() => lastColor.set('')}>
            Colour of the text
          </Button>
        </div>
        <AdvancedColorPicker value={color} onChange={lastColor.set} className="w-full" />
        <Checkbox label="Ask every time" checked={asks} onCheckedChange={askEveryTime.set} />
        <div className="flex justify-end gap-2">
          {step.icon && (
            <Button variant="outline" onClick={() => setStep(undefined)}>
              Back
            </Button>
          )}
          <Button onClick={() => (step.icon ? take(step.icon) : setStep(undefined))}>
            {step.icon ? 'Use this icon' : 'Done'}
          </Button>
        </div>
      </div>
    )
  }

  // A query of spaces counts as none.
  const isSearch = query.trim() !== ''
  // Used for the favourites, the recent icons and the results alike. A search has four wide
  // columns; otherwise as many cells of 2.5rem as fit stand in a row.
  const grid = (icons: readonly string[]) => (
    <div
      className={
        isSearch
          ? 'grid grid-cols-4 gap-1'
          : 'grid grid-cols-[repeat(auto-fill,2.5rem)] justify-between'
      }
    >
      {icons.map((icon) => (
        <IconGridButton
          key={icon}
          icon={icon}
          color={color}
          searchQuery={query}
          onClick={() => choose(icon)}
          onPreview={() => setStep({ icon, is: 'details' })}
        />
      ))}
    </div>
  )
  // The view it switches to is keyed by the collection, so changing from one outside collection to
  // another starts again at the first page.
  const isFurther = !isBrand && further.some(({ id }) => id === settings.collection)
  // Favourites and recent icons aren't filtered, so they appear when no search, collection or
  // style narrows the list. The heading for popular icons goes with them.
  const showsOwn = !isSearch && !isBrand && !settings.collection && settings.style === 'all'
  return (
    <div className="flex flex-col gap-2">
      {!isBrand && (
        <div className="flex gap-1.5">
          <Select
            size="sm"
            aria-label="Collection"
            value={settings.collection}
            onValueChange={(collection) => updateSettings({ collection })}
            options={[
              { value: '', label: 'All collections' },
              ...collections.map(optionOf),
              ...(further.length > 0
                ? [{ label: 'From elsewhere', options: further.map(optionOf) }]
                : []),
            ]}
            className="min-w-0 flex-1"
          />
          <Select
            size="sm"
            aria-label="Style"
            value={settings.style}
            onValueChange={(style) => updateSettings({ style })}
            options={styleOptions}
            className="w-28"
          />
        </div>
      )}
      {isFurther ? (
        <FurtherIcons
          key={settings.collection}
          collection={settings.collection}
          query={query}
          color={color}
          onChoose={onChoose}
        />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it.
        <div onKeyDown={moveInGrid} className="h-60 overflow-y-auto p-0.5">
          {showsOwn &&
            [
              { title: 'Favourites', icons: favorites },
              { title: 'Recent', icons: recent },
            ].map(
              ({ title, icons }) =>
                icons.length > 0 && (
                  <section key={title}>
                    <h3 className="py-1 text-muted-foreground text-xs">{title}</h3>
                    {grid(icons)}
                  </section>
                ),
            )}
          {showsOwn && <h3 className="py-1 text-muted-foreground text-xs">Popular</h3>}
          {(!isBrand || brandIcons.length > 0) && grid(search.icons)}
          {search.isLoading && (
            <div className="grid h-40 place-items-center">
              <Spinner />
            </div>
          )}
          {search.error && <p className="py-8 text-center text-muted-foreground">{search.error}</p>}
          {isBrand && brandIcons.length === 0 && (
            <p className="py-8 text-center text-muted-foreground">
              No brand icons yet. Glyphen keeps them.
            </p>
          )}
          {!search.isLoading && !search.error && search.totalCount === 0 && (
            <p className="py-8 text-center text-muted-foreground">Nothing is called so.</p>
          )}
          {search.hasMore && <MoreBelow onSeen={search.loadMore} />}
        </div>
      )}
      <div className="flex items-center gap-2 border-t pt-2 text-muted-foreground text-xs">
        <button
          type="button"
          onClick={() => setStep({ icon: '', is: 'color' })}
          className="flex items-center gap-1.5 rounded-sm hover:text-foreground"
        >
          <span
            className="size-4 rounded-full border"
            style={{ background: color ?? 'currentColor' }}
          />
          {color ?? 'Colour of the text'}
        </button>
        {isSearch && (
          <span className="ml-auto tabular-nums">{writeFigure(search.totalCount)} found</span>
        )}
      </div>
    </div>
  )
}
