import { optionOf } from '#lib/databases/model.ts'
import { readNumber } from '#lib/read.ts'
import type { PropertyRecord } from '../tableRecords.ts'

export const rowHeight = 36
/** Before the first column: what moves a row, the box that selects it, and the button that opens it. */
export const leadWidth = 76
export const addWidth = 44
export const leastWidth = 100

export const widthOf = (property: PropertyRecord): number =>
  Math.max(leastWidth, readNumber(optionOf(property, 'width'), 150))
