import { type Cells, cellOf, type DatabaseProperty, type DatabaseRow } from './model.ts'
import { ownWriting } from './ownWriting.ts'
import { typeOf } from './propertyTypes.ts'

/**
 * The cells of a column that read as values of its new type, by row: "1.234,50" is a number once the column
 * holds numbers. Those that can't be read stay as they are.
 */
export function retypeCells(
  rows: readonly DatabaseRow[],
  property: DatabaseProperty,
): Map<string, Cells> {
  const changed = new Map<string, Cells>()
  if (!typeOf(property).read) return changed
  const texts = rows.flatMap((row) => {
    const text = cellOf(row, property.id)
    return typeof text === 'string' && text.trim() ? [{ id: row.id, text }] : []
  })
  const read = ownWriting.readerFor(texts.map(({ text }) => [text]))
  for (const { id, text } of texts) {
    const value = read(property, text)
    if (value !== undefined && value !== text) changed.set(id, { [property.id]: value })
  }
  return changed
}
