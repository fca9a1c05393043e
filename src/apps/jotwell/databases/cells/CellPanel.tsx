import { Check, Ellipsis, Plus } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { newOption } from '#lib/databases/clipboard.ts'
import {
  type LinkedTables,
  optionOf,
  rowTitle,
  type SelectOption,
  selectOptions,
} from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import { readList, readText } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import type { PropertyRecord } from '../tableRecords.ts'
import { Attachments } from './Attachments.tsx'
import { DayChoice } from './DayChoice.tsx'
import { nextLinks, toggled } from './nextLinks.ts'
import { SelectOptionEditor } from './SelectOptionEditor.tsx'

export interface CellPanelProps {
  property: PropertyRecord
  value: unknown
  linked: LinkedTables
  /** What was typed to open it. */
  typed: string
  /** Takes the new value or, for lists, a function that works it out from the cell as it is by then. */
  onChange: (value: unknown) => void
  /** Gives a select column other options. */
  onOptions: (options: readonly SelectOption[]) => void
  onClose: () => void
}

/** The columns whose cells are chosen rather than typed. */
export const opensPanel = (type: string) =>
  ['select', 'multiselect', 'date', 'relation', 'attachment'].includes(type)

export function CellPanel(props: CellPanelProps) {
  const { type } = props.property
  if (type === 'date') return <DayChoice {...props} />
  if (type === 'attachment') return <Attachments {...props} />
  return <Choices {...props} />
}

const most = 50

function Choices({ property, value, linked, typed, onChange, onOptions, onClose }: CellPanelProps) {
  const [search, setSearch] = useState(typed)
  const [active, setActive] = useState(() => {
    // Enter at once keeps what stands there.
    const place = selectOptions(property).findIndex(({ id }) => typed === '' && id === value)
    return clamp(place, 0, most - 1)
  })
  const [edited, setEdited] = useState<string>()
  const isRelation = property.type === 'relation'
  const isSingle =
    property.type === 'select' || (isRelation && optionOf(property, 'relationType') === 'one')
  const table = linked.get(readText(optionOf(property, 'relatedDatabaseId'), ''))
  if (isRelation && !optionOf(property, 'relatedDatabaseId')) {
    return <p className="px-1 text-muted-foreground">No database linked</p>
  }
  const options = isRelation
    ? (table?.rows ?? []).map(({ id }) => ({ id, name: rowTitle(table!, id), color: 'gray' }))
    : selectOptions(property)
  const editedOption = isRelation ? undefined : options.find(({ id }) => id === edited)
  if (editedOption) {
    return (
      <SelectOptionEditor
        option={editedOption}
        onUpdate={(next) => onOptions(options.map((each) => (each.id === next.id ? next : each)))}
        onDelete={(id) => onOptions(options.filter((each) => each.id !== id))}
        onClose={() => setEdited(undefined)}
      />
    )
  }
  const addOption = () => {
    const option = newOption(search, options.length)
    onOptions([...options, option])
    choose(option.id)
  }
  const wanted = search.trim().toLowerCase()
  const found = options.filter(({ name }) => matchesSearch(search, [name])).slice(0, most)
  const canAdd =
    !isRelation && wanted !== '' && !options.some(({ name }) => name.toLowerCase() === wanted)
  const chosen = property.type === 'select' ? [value] : readList(value)

  const choose = (id: string) => {
    if (property.type === 'select') onChange(id === value ? null : id)
    else if (isRelation) onChange((now: unknown) => nextLinks(property, readList(now), id))
    else onChange((now: unknown) => toggled(readList(now), id))
    setSearch('')
    if (isSingle) onClose()
  }
  const chooseActive = () => {
    const option = found[active]
    if (option && property.type === 'select' && option.id === value) onClose()
    else if (option) choose(option.id)
    else if (canAdd) addOption()
  }
  const count = found.length + (canAdd ? 1 : 0)
  const followKeys = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown') setActive(Math.min(active + 1, count - 1))
    else if (event.key === 'ArrowUp') setActive(Math.max(active - 1, 0))
    else if (event.key === 'Enter') chooseActive()
    else if (event.key === 'Tab') onClose()
    else return
    event.preventDefault()
  }
  return (
    <div className="w-56">
      <Input
        autoFocus
        role="combobox"
        aria-expanded
        aria-controls="cell-choices"
        aria-activedescendant={count ? `cell-choice-${active}` : undefined}
        aria-label={`Search ${property.name}`}
        placeholder={isRelation ? 'Search rows...' : 'Find or create an option'}
        value={search}
        onValueChange={(text) => {
          setSearch(text)
          setActive(0)
        }}
        onKeyDown={followKeys}
        className="mb-1 w-full"
      />
      <div id="cell-choices" role="listbox" className="max-h-64 overflow-y-auto">
        {found.map(({ id, name, color }, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the keys.
          <div
            key={id}
            id={`cell-choice-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={chosen.includes(id)}
            onPointerMove={() => setActive(index)}
            onClick={() => choose(id)}
            className={cn(
              'flex h-8 items-center gap-2 rounded-md px-2',
              index === active && 'bg-accent',
            )}
          >
            <TagChip color={color}>
              <span className="truncate">{name}</span>
            </TagChip>
            {chosen.includes(id) && <Check aria-hidden className="size-4 text-primary" />}
            {!isRelation && index === active && (
              <button
                type="button"
                tabIndex={-1}
                aria-label={`Edit option ${name}`}
                onClick={(event) => {
                  event.stopPropagation()
                  setEdited(id)
                }}
                className="ml-auto rounded-sm p-0.5 text-muted-foreground hover:bg-border"
              >
                <Ellipsis aria-hidden className="size-4" />
              </button>
            )}
          </div>
        ))}
        {canAdd && (
          // biome-ignore lint/a11y/useKeyWithClickEvents: as above.
          <div
            id={`cell-choice-${found.length}`}
            role="option"
            tabIndex={-1}
            aria-selected={false}
            onPointerMove={() => setActive(found.length)}
            onClick={addOption}
            className={cn(
              'flex h-8 items-center gap-2 rounded-md px-2',
              active === found.length && 'bg-accent',
            )}
          >
            <Plus aria-hidden className="size-4 text-muted-foreground" />
            <span className="truncate">Create “{search.trim()}”</span>
          </div>
        )}
        {count === 0 && (
          <p className="px-2 py-1.5 text-muted-foreground">
            {isRelation
              ? table
                ? 'No rows found'
                : 'Loading...'
              : 'Type a name to make an option.'}
          </p>
        )}
      </div>
    </div>
  )
}
