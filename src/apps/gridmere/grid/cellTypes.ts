import type { ComponentType } from 'react'
import type { LinkedTables } from '#lib/databases/model.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { plainCells } from './plainCells.ts'

export interface CellDrawing {
  value: unknown
  property: PropertyRecord
  row: RowRecord
  linked: LinkedTables
}

export interface CellPanelProps extends CellDrawing {
  /** What was typed to open it. */
  typed: string
  onChange: (value: unknown) => void
  onClose: () => void
  /** Closes it and goes on to another cell. */
  onMove: (down: number, right: number) => void
}

/** How the cells of some column types look and change. */
export interface CellType {
  types: readonly string[]
  /** Fills a resting cell with plain markup. It runs for every cell that scrolls into view, so no React. */
  draw: (cell: HTMLElement, drawing: CellDrawing) => void
  /** Opens beside the cell, for values that are chosen. Without it a text is typed into the cell. */
  Panel?: ComponentType<CellPanelProps>
  /** What can be typed into the cell; a key that would make something else of its text does nothing. */
  accepts?: (text: string) => boolean
  /** What a key makes of the selected cell's value; nothing for keys that aren't the cell's. */
  byKey?: (key: string, drawing: CellDrawing) => unknown
  /** The same for a press inside the cell. */
  byPress?: (event: MouseEvent, drawing: CellDrawing) => unknown
  width?: number
  minWidth?: number
}

/** How a cell is marked on top of its type's look. */
export interface CellMark {
  /** Anything that CSS takes as a background: a colour, or a bar as a gradient. */
  background?: string
  color?: string
  icon?: string
  /** The icon stands in place of the value. */
  isIconOnly?: boolean
  /** What breaks a rule of the column. */
  error?: string
}

export type CellMarks = (row: RowRecord, property: PropertyRecord) => CellMark | undefined

const byType = new Map<string, CellType>()
// A folder's own type takes the place of the plain one.
for (const type of [...plainCells, ...sheetParts.cells]) {
  for (const name of type.types) byType.set(name, type)
}

export const cellTypeOf = ({ type }: { type: string }): CellType =>
  byType.get(type) ?? byType.get('text')!
