import { CalendarRange, Search, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { DatabaseProperty, DatabaseRow } from '#lib/databases/model.ts'
import { readObject, readText } from '#lib/read.ts'
import { filterChoices } from './dashboardFilters.ts'
import type { FilterConfig } from './widgets.ts'

interface FilterControlWidgetProps {
  config: FilterConfig
  properties: readonly DatabaseProperty[]
  rows: readonly DatabaseRow[]
  value: unknown
  /** Nothing clears it. */
  onChange: (value: unknown) => void
}

const all = '\u0000all'

/** Narrows what the dashboard shows. */
export function FilterControlWidget({
  config,
  properties,
  rows,
  value,
  onChange,
}: FilterControlWidgetProps) {
  const property = properties.find(({ id }) => id === config.propertyId)
  if (!property) return <p className="text-muted-foreground">Property not found</p>
  const { name } = property
  const control = (isSet: boolean, icon: ReactNode, children: ReactNode) => (
    <div className="flex flex-col gap-1.5">
      <div className="flex h-5 items-center gap-1.5 font-medium text-xs">
        {icon}
        <span className="truncate">{name}</span>
      </div>
      <div className="flex items-center gap-1">
        {children}
        {isSet && (
          <IconButton
            icon={X}
            size="icon-sm"
            label={`Clear ${name}`}
            onClick={() => onChange(undefined)}
          />
        )}
      </div>
    </div>
  )
  switch (config.filterType) {
    case 'select': {
      const choices = filterChoices(property, rows)
      const chosen = readText(value, '')
      const change = (next: string) => onChange(next === all ? undefined : next)
      return control(
        chosen !== '',
        null,
        choices.length > 12 ? (
          <Combobox
            className="min-w-0 flex-1"
            options={[
              { value: all, text: 'All' },
              ...choices.map((choice) => ({ value: choice.value, text: choice.label })),
            ]}
            value={chosen || all}
            onValueChange={change}
          />
        ) : (
          <Select
            aria-label={name}
            className="min-w-0 flex-1"
            options={[{ value: all, label: 'All' }, ...choices]}
            value={chosen || all}
            onValueChange={change}
          />
        ),
      )
    }
    case 'dateRange': {
      const range = readObject(value)
      const [start, end] = [readText(range.start, ''), readText(range.end, '')]
      const change = (next: { start: string; end: string }) =>
        onChange(next.start || next.end ? next : undefined)
      return control(
        Boolean(start || end),
        <CalendarRange aria-hidden className="size-3.5 text-muted-foreground" />,
        <>
          <DatePicker
            value={start || null}
            placeholder="Start"
            onValueChange={(day) => change({ start: day ?? '', end })}
            className="min-w-0 flex-1"
          />
          <span className="text-muted-foreground text-xs">to</span>
          <DatePicker
            value={end || null}
            placeholder="End"
            onValueChange={(day) => change({ start, end: day ?? '' })}
            className="min-w-0 flex-1"
          />
        </>,
      )
    }
    case 'search': {
      const text = readText(value, '')
      return control(
        text !== '',
        <Search aria-hidden className="size-3.5 text-muted-foreground" />,
        <Input
          aria-label={name}
          placeholder={`Search ${name}...`}
          value={text}
          onValueChange={(next) => onChange(next || undefined)}
          className="min-w-0 flex-1"
        />,
      )
    }
    default:
      return null
  }
}
