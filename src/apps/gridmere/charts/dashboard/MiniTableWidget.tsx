import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/dayText.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { formatNumberValue, numberFormat } from '#lib/databases/formatNumber.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  type LinkedTables,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import type { TableConfig } from './widgets.ts'

interface MiniTableWidgetProps {
  config: TableConfig
  rows: readonly DatabaseRow[]
  properties: readonly DatabaseProperty[]
  linked?: LinkedTables
  onViewAll?: () => void
}

function textOf(property: DatabaseProperty, cell: unknown, linked?: LinkedTables): string {
  if (cell === undefined || cell === null) return '-'
  const { type } = property
  if (type === 'checkbox') return cell === true ? '✓' : '✗'
  if (type === 'date') {
    const day = readLocalDay(cell)
    return day ? writeDay(day) : '-'
  }
  if (type === 'number') {
    return typeof cell === 'number'
      ? formatNumberValue(cell, numberFormat(property.options))
      : String(cell)
  }
  if (type === 'progress') return typeof cell === 'number' ? `${cell}%` : String(cell)
  return cellText(property, cell, linked)
}

const isFigure = ({ type }: DatabaseProperty) => type === 'number' || type === 'progress'

/** The first rows of a table. */
export function MiniTableWidget({
  config,
  rows,
  properties,
  linked,
  onViewAll,
}: MiniTableWidgetProps) {
  const { visibleProperties, limit } = config
  const columns = visibleProperties.length
    ? properties.filter(({ id }) => visibleProperties.includes(id))
    : properties.slice(0, 5)
  const shown = rows.slice(0, limit)
  // Formulas and rollups answer with numbers as well as with texts.
  const figures = new Set(
    columns.filter(
      (property) =>
        isFigure(property) || shown.some((row) => typeof cellOf(row, property.id) === 'number'),
    ),
  )
  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="min-h-0 flex-1 overflow-auto rounded-md border">
        <table className="w-full border-separate border-spacing-0 text-xs">
          <thead className="sticky top-0 bg-muted">
            <tr>
              {columns.map((property) => (
                <th
                  key={property.id}
                  className={cn(
                    'h-8 whitespace-nowrap border-b px-2.5 text-left font-medium text-muted-foreground',
                    figures.has(property) && 'text-right',
                  )}
                >
                  {property.name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {shown.map((row) => (
              <tr key={row.id} className="even:bg-muted/50">
                {columns.map((property) => (
                  <td
                    key={property.id}
                    className={cn(
                      'h-8 max-w-56 truncate px-2.5',
                      figures.has(property) && 'text-right tabular-nums',
                    )}
                  >
                    {textOf(property, cellOf(row, property.id), linked)}
                  </td>
                ))}
              </tr>
            ))}
            {shown.length === 0 && (
              <tr>
                <td
                  colSpan={columns.length || 1}
                  className="h-20 text-center text-muted-foreground"
                >
                  No data available
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      <footer className="flex h-8 shrink-0 items-center justify-between pt-1 text-muted-foreground text-xs tabular-nums">
        Showing {shown.length} of {writeFigure(rows.length)} rows
        {onViewAll && rows.length > limit && (
          <Button variant="ghost" size="sm" onClick={onViewAll}>
            View all
          </Button>
        )}
      </footer>
    </div>
  )
}
