import { ArrowDown, ArrowDownUp, ArrowUp, ListFilter, Search, X } from 'lucide-react'
import { type ReactElement, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { ViewSort } from '#lib/databases/sorts.ts'
import type { PropertyRecord } from '../tableRecords.ts'
import type { DatabaseView } from '../views/databaseView.ts'
import { ViewSettings } from '../views/ViewSettings.tsx'
import { FilterGroupEditor } from './FilterGroupEditor.tsx'
import { countConditions } from './filterEdits.ts'

interface ViewToolsProps {
  properties: readonly PropertyRecord[]
  view: DatabaseView
  onChange: (change: Partial<DatabaseView>) => void
  search: string
  onSearch: (text: string) => void
}

/** What a view shows: searched, filtered, sorted, and with its own settings. */
export function ViewTools({ properties, view, onChange, search, onSearch }: ViewToolsProps) {
  const { filter, sorts } = view
  const [isSearching, setSearching] = useState(false)
  const conditions = countConditions(filter, properties)
  const sorted = sorts.filter(({ propertyId }) => properties.some(({ id }) => id === propertyId))
  const tool = (Icon: typeof ListFilter, name: string, count: number): ReactElement => (
    <Button
      variant="ghost"
      size="sm"
      title={name}
      aria-label={count ? `${name}, ${count}` : name}
      className={count ? 'px-1.5 text-primary' : 'px-1.5 text-muted-foreground'}
    >
      <Icon aria-hidden /> {count > 0 && count}
    </Button>
  )
  return (
    <div className="flex shrink-0 items-center gap-0.5">
      {isSearching || search ? (
        // biome-ignore lint/a11y/noStaticElementInteractions: only tells when the field is left.
        <div onBlur={() => setSearching(false)}>
          <SearchField
            autoFocus
            value={search}
            onValueChange={onSearch}
            label="Search..."
            className="h-7 w-40"
          />
        </div>
      ) : (
        <IconButton
          icon={Search}
          size="icon-sm"
          label="Search"
          onClick={() => setSearching(true)}
          className="text-muted-foreground"
        />
      )}
      <Popover align="end" title="Filter" trigger={tool(ListFilter, 'Filter', conditions)}>
        <FilterGroupEditor
          properties={properties}
          group={filter}
          onChange={(next) => onChange({ filter: next })}
        />
      </Popover>
      <Popover
        align="end"
        title="Sort"
        className="w-64"
        trigger={tool(ArrowDownUp, 'Sort', sorted.length)}
      >
        <SortEditor
          properties={properties}
          sorts={sorts}
          onChange={(next) => onChange({ sorts: next })}
        />
      </Popover>
      <ViewSettings properties={properties} view={view} onChange={onChange} />
    </div>
  )
}

interface SortEditorProps {
  properties: readonly PropertyRecord[]
  sorts: readonly ViewSort[]
  onChange: (sorts: ViewSort[]) => void
}

function SortEditor({ properties, sorts, onChange }: SortEditorProps) {
  const free = properties.filter(({ id }) => !sorts.some(({ propertyId }) => propertyId === id))
  return (
    <div className="flex flex-col gap-1">
      {!sorts.some(({ propertyId }) => properties.some(({ id }) => id === propertyId)) && (
        <p className="text-muted-foreground">No sorts applied</p>
      )}
      {sorts.map((sort) => {
        const property = properties.find(({ id }) => id === sort.propertyId)
        if (!property) return null
        const isUp = sort.direction === 'asc'
        return (
          <div key={sort.propertyId} className="flex items-center gap-1">
            <span className="min-w-0 flex-1 truncate">{property.name}</span>
            <IconButton
              icon={isUp ? ArrowUp : ArrowDown}
              size="icon-sm"
              label={isUp ? 'Ascending' : 'Descending'}
              onClick={() =>
                onChange(
                  sorts.map((each) =>
                    each === sort ? { ...each, direction: isUp ? 'desc' : 'asc' } : each,
                  ),
                )
              }
            />
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove sort on ${property.name}`}
              onClick={() => onChange(sorts.filter((each) => each !== sort))}
            />
          </div>
        )
      })}
      {free.length > 0 && (
        <Select
          aria-label="Add sort"
          placeholder="Add sort"
          value={null}
          onValueChange={(propertyId) => onChange([...sorts, { propertyId, direction: 'asc' }])}
          options={free.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
    </div>
  )
}
