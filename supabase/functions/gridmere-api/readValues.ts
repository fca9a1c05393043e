import type { Cells, DatabaseProperty } from '#lib/databases/model.ts'
import { readCell } from '#lib/databases/propertyTypes.ts'
import { readNumber } from '#lib/read.ts'
import { Refusal } from '../_shared/reply.ts'

const isComputed = ({ type }: DatabaseProperty) => type === 'formula' || type === 'rollup'
const isReference = ({ type }: DatabaseProperty) => type === 'relation' || type === 'attachment'

const refuse = (detail: string) => new Refusal(422, 'invalid_value', detail)

/**
 * Values by column name, or id, as cells by column id. Of two columns with the same name the first is meant.
 * Whatever a column can't hold is refused: nothing is dropped or changed in silence.
 */
export function readValues(
  values: Record<string, unknown>,
  properties: readonly DatabaseProperty[],
): Cells {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => {
      const property =
        properties.find(({ name }) => name === key) ?? properties.find(({ id }) => id === key)
      if (!property) throw refuse(`There is no column "${key}".`)
      if (isComputed(property)) throw refuse(`"${key}" is worked out and can't be written.`)
      return [property.id, readValue(value, property)]
    }),
  )
}

const iso = { decimal: '.', dayOrder: 'month-first' } as const

function readValue(value: unknown, property: DatabaseProperty): unknown {
  if (value === null) return null
  const bad = refuse(`"${property.name}" can't hold ${JSON.stringify(value).slice(0, 100)}.`)
  if (isReference(property)) {
    if (Array.isArray(value)) return value
    throw bad
  }
  if (property.type === 'multiselect') {
    const names = Array.isArray(value) ? value : [value]
    const ids = names.map((name) => readCell({ ...property, type: 'select' }, String(name), iso))
    if (ids.some((id) => !id)) throw bad
    return [...new Set(ids)]
  }
  if (typeof value === 'object') throw bad
  // A plain number needs no reading, and has no other spelling.
  if (property.type === 'number' && typeof value === 'number') return value
  const text = String(value)
  if (text.includes('\0') || !text.isWellFormed()) throw bad
  const cell = readCell(property, text, iso)
  const isCut =
    typeof value === 'number' && typeof cell === 'number' && readNumber(value, 0) !== cell
  if (cell === undefined || isCut) throw bad
  return cell
}
