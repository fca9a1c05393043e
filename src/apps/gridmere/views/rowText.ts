import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  type LinkedTables,
  optionOf,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'

/** A row as one line for the clipboard, as the table shows it. Hidden columns stay behind. */
export const rowLine = (
  row: DatabaseRow,
  properties: readonly DatabaseProperty[],
  linked?: LinkedTables,
): string =>
  properties
    .filter((property) => optionOf(property, 'hidden') !== true)
    .map((property) => {
      const cell = cellOf(row, property.id)
      // A tab or a line break would begin another cell.
      return cell === undefined || cell === null
        ? ''
        : cellText(property, cell, linked).replace(/[\t\r\n]+/g, ' ')
    })
    .join('\t')
