import { memo, type RefObject, useMemo, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { MenuAt, MenuChoice } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { aggregateColumn, aggregations } from '#lib/databases/aggregates.ts'
import { optionOf } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readText } from '#lib/read.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { addWidth, leadWidth, widthOf } from './layout.ts'

interface FooterCalcRowProps {
  properties: readonly PropertyRecord[]
  rows: readonly RowRecord[]
  canEdit: boolean
  onChangeCalc: (property: PropertyRecord, calculation: string) => void
}

const { showOriginal, showUnique, ...figures } = aggregations
const choices = Object.entries({ none: 'None', ...figures }).map(([value, label]) => ({
  value,
  label,
}))
const inUnits = new Set(['sum', 'average', 'min', 'max', 'median', 'range'])

function resultOf(property: PropertyRecord, rows: readonly RowRecord[], name: string): string {
  const result = aggregateColumn(rows, property.id, name)
  if (typeof result !== 'number' || Number.isNaN(result)) return '—'
  if (name.startsWith('percent')) return `${Math.round(result)}%`
  const rounded = Math.round(result * 100) / 100
  const hasUnit = inUnits.has(name) && property.type === 'number'
  return hasUnit ? cellText(property, rounded) : writeFigure(rounded)
}

/** The figure that a column shows; nothing where none was chosen. */
function chosenFor(property: PropertyRecord): keyof typeof figures | undefined {
  const name = readText(optionOf(property, 'summary'), '')
  return Object.hasOwn(figures, name) ? (name as keyof typeof figures) : undefined
}

/** One figure about each column. */
export const FooterCalcRow = memo(function FooterCalcRow({
  properties,
  rows,
  canEdit,
  onChangeCalc,
}: FooterCalcRowProps) {
  const [asked, setAsked] = useState<string>()
  const pressed = useRef<HTMLButtonElement>(null) as RefObject<HTMLButtonElement | null>
  const property = properties.find(({ id }) => id === asked)
  const results = useMemo(
    () =>
      new Map(
        properties.flatMap((each) => {
          const name = chosenFor(each)
          return name ? [[each.id, resultOf(each, rows, name)] as const] : []
        }),
      ),
    [properties, rows],
  )
  return (
    <div className="group/foot sticky bottom-0 z-10 flex h-8 border-t bg-background">
      <div style={{ width: leadWidth }} className="shrink-0" />
      {properties.map((each) => {
        const name = chosenFor(each)
        return (
          <button
            key={each.id}
            type="button"
            disabled={!canEdit}
            aria-label={`Calculation for ${each.name}`}
            aria-haspopup="menu"
            aria-expanded={asked === each.id}
            onClick={({ currentTarget }) => {
              pressed.current = currentTarget
              setAsked(each.id)
            }}
            style={{ width: widthOf(each) }}
            className={cn(
              'flex h-full shrink-0 items-center justify-end gap-1.5 truncate px-2 text-muted-foreground text-xs tabular-nums enabled:hover:bg-muted',
              !name && 'not-hover:not-aria-expanded:out-of-sight',
            )}
          >
            {name ? (
              <>
                {figures[name]}
                <span className="font-medium text-foreground">{results.get(each.id)}</span>
              </>
            ) : (
              'Calculate'
            )}
          </button>
        )
      })}
      <div style={{ width: addWidth }} className="shrink-0" />
      {property && (
        <MenuAt
          open
          anchor={pressed.current!}
          returnFocus={pressed}
          onClose={() => setAsked(undefined)}
        >
          <MenuChoice
            value={chosenFor(property) ?? 'none'}
            onValueChange={(next) => onChangeCalc(property, next)}
            options={choices}
          />
        </MenuAt>
      )}
    </div>
  )
})
