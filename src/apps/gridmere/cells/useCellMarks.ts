import { useMemo } from 'react'
import { type CellFormat, prepareConditionalFormats } from '#lib/databases/conditionalFormats.ts'
import { cellOf, rowPlaces } from '#lib/databases/model.ts'
import type { CellMark, CellMarks } from '../grid/cellTypes.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { useConditionalFormatRules } from './formats/sheetFormats.ts'
import { referenceColor, useNamedCells } from './formula/namedCells.ts'
import { useCheckedCells } from './validation/cellChecks.ts'

/** A format as the grid paints it. A bar is the cell's background, so that it costs no element. */
function markOf({ backgroundColor, textColor, dataBar, icon, showIconOnly }: CellFormat): CellMark {
  if (dataBar) {
    const { percentage, fillColor, backgroundColor: empty, showValue } = dataBar
    const share = `${Math.min(100, Math.max(0, percentage))}%`
    const fill = `color-mix(in srgb, ${fillColor} 80%, ${empty})`
    return {
      background: `linear-gradient(to right, ${fill} ${share}, ${empty} ${share})`,
      color: showValue ? 'hsl(0 0% 10%)' : 'transparent',
    }
  }
  return {
    ...(backgroundColor && { background: backgroundColor }),
    ...(textColor && { color: textColor }),
    ...(icon && { icon, isIconOnly: showIconOnly }),
  }
}

/** How cells light up: by their formats, by what breaks a rule, and while a formula names them. */
export function useCellMarks(): CellMarks {
  const { data, databaseId } = useSheet()
  const { properties, rows } = data
  const { rules } = useConditionalFormatRules(databaseId)
  const { errorMap } = useCheckedCells()
  const named = useNamedCells()

  const formatOf = useMemo(() => {
    if (!rules.some(({ enabled }) => enabled)) return undefined
    const look = prepareConditionalFormats({ rules, rows, properties })
    // Cells are painted again with every step of the selection.
    const known = new Map<string, CellMark | undefined>()
    return (key: string, propertyId: string, value: unknown) => {
      if (!known.has(key)) {
        const format = look(propertyId, value)
        known.set(key, format && markOf(format))
      }
      return known.get(key)
    }
  }, [rules, rows, properties])

  return useMemo((): CellMarks => {
    const areas = named?.databaseId === databaseId ? named.areas : []
    const columns = new Map(properties.map(({ id }, index) => [id, index]))
    const places = rowPlaces(rows)
    return (row, property) => {
      const key = `${row.id}:${property.id}`
      let mark = formatOf?.(key, property.id, cellOf(row, property.id))
      const errors = errorMap.get(key)
      if (errors) mark = { ...mark, error: errors.map(({ message }) => message).join(' · ') }
      if (!areas.length) return mark
      const [column, place] = [columns.get(property.id) ?? -1, places.get(row.id) ?? -1]
      const area = areas.find(
        (each) =>
          column >= each.columns[0] &&
          column <= each.columns[1] &&
          place >= each.rows[0] &&
          place <= each.rows[1],
      )
      if (!area) return mark
      const color = referenceColor(area.shade)
      const background = `color-mix(in oklab, ${color} 22%, var(--card))`
      return { ...mark, background, color: 'var(--foreground)' }
    }
  }, [formatOf, errorMap, named, databaseId, properties, rows])
}
