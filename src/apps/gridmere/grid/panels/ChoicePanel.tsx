import { Check } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { optionOf, rowTitle, selectOptions } from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import { readList, readText } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import type { CellPanelProps } from '../cellTypes.ts'

const most = 50

/** The options of a column, or the rows of a linked table, to choose from by typing and arrows. */
export function ChoicePanel({ property, value, linked, typed, onChange, onClose }: CellPanelProps) {
  const [search, setSearch] = useState(typed)
  const isRelation = property.type === 'relation'
  const isSingle =
    property.type === 'select' || (isRelation && optionOf(property, 'relationType') === 'one')
  const table = linked.get(readText(optionOf(property, 'relatedDatabaseId'), ''))
  const options = isRelation
    ? (table?.rows ?? []).map(({ id }) => ({ id, name: rowTitle(table!, id), color: 'gray' }))
    : selectOptions(property)
  const found = options.filter(({ name }) => matchesSearch(search, [name])).slice(0, most)
  const chosen = property.type === 'select' ? [value] : readList(value)
  const isChosen = (option: { id: string; name: string }) =>
    chosen.includes(option.id) || chosen.includes(option.name)

  // Enter at once keeps what stands there.
  const [active, setActive] = useState(() => Math.max(isSingle ? found.findIndex(isChosen) : 0, 0))

  const clear = () => {
    onChange(null)
    onClose()
  }
  const choose = (option: { id: string; name: string }) => {
    if (isSingle) {
      onChange(isRelation ? [option.id] : option.id)
      return onClose()
    }
    const others = chosen.filter((id) => id !== option.id && id !== option.name)
    onChange(isChosen(option) ? others : [...others, option.id])
  }
  const follow = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) setActive(clamp(active + step, 0, Math.max(found.length - 1, 0)))
    else if (event.key === 'Enter') {
      // A name that no option has says nothing about the cell.
      if (found[active]) choose(found[active])
    } else return
    event.preventDefault()
  }
  return (
    <div className="w-56">
      <Input
        autoFocus
        aria-label={`Find in ${property.name}`}
        placeholder="Find an option"
        value={search}
        onValueChange={(next) => {
          setSearch(next)
          setActive(0)
        }}
        onKeyDown={follow}
        className="mb-1 w-full"
      />
      <button
        type="button"
        onClick={clear}
        className="h-8 w-full rounded-md px-2 text-left text-muted-foreground hover:bg-accent"
      >
        Clear
      </button>
      <div role="listbox" aria-label={property.name} className="max-h-64 overflow-y-auto">
        {found.map((option, index) => (
          <button
            key={option.id}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={isChosen(option)}
            onPointerEnter={() => setActive(index)}
            onClick={() => choose(option)}
            className={cn(
              'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left',
              index === active && 'bg-accent',
            )}
          >
            <span
              style={{
                background: `color-mix(in oklab, ${shadeOf(option.color)} 22%, transparent)`,
              }}
              className="min-w-0 truncate rounded-sm px-1.5 py-0.5 text-xs"
            >
              {option.name}
            </span>
            {isChosen(option) && <Check aria-hidden className="ml-auto size-4 text-primary" />}
          </button>
        ))}
        {found.length === 0 && (
          <p className="px-2 py-1.5 text-muted-foreground">
            {options.length === 0 ? 'No options' : 'Nothing found'}
          </p>
        )}
      </div>
    </div>
  )
}
