import { shadeOf } from '#core/ui/shades.ts'
import { findOption, optionOf, rowTitle } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { isFormulaError } from '#lib/formula/values.ts'
import { readList, readText } from '#lib/read.ts'
import type { CellDrawing, CellType } from './cellTypes.ts'
import { ChoicePanel } from './panels/ChoicePanel.tsx'

function write(cell: HTMLElement, text: string, className = ''): void {
  cell.textContent = text
  cell.className = className
  cell.title = text.length > 16 ? text : ''
}

const drawText = (cell: HTMLElement, { value, property, linked }: CellDrawing) => {
  const text = cellText(property, value, linked)
  // Arabic and Hebrew begin at the right, and what doesn't fit is cut at their end.
  cell.dir = 'auto'
  if (property.is_title && !text) write(cell, 'Untitled', 'is-faint')
  else write(cell, text, property.is_title ? 'is-title' : '')
}

function drawChips(cell: HTMLElement, chips: readonly { name: string; color: string }[]): void {
  cell.className = 'is-chips'
  cell.title = chips.length > 1 ? chips.map(({ name }) => name).join(', ') : ''
  cell.replaceChildren(
    ...chips.map(({ name, color }) => {
      const chip = document.createElement('span')
      chip.textContent = name
      chip.style.setProperty('--chip', shadeOf(color))
      return chip
    }),
  )
}

/** The plainest types. The others have theirs in the folder `cells`. */
export const plainCells: readonly CellType[] = [
  { types: ['text', 'title', 'attachment'], draw: drawText },
  {
    types: ['rollup'],
    draw(cell, { value, property, linked }) {
      const isNumber = typeof value === 'number'
      if (isFormulaError(value)) {
        write(cell, value.code, 'is-error')
        cell.title = value.message
      } else write(cell, cellText(property, value, linked), isNumber ? 'is-number' : '')
    },
  },
  {
    types: ['checkbox'],
    draw(cell, { value }) {
      write(cell, value === true ? '✓' : '', value === true ? 'is-box is-ticked' : 'is-box')
    },
    byKey: (key, { value }) => (key === 'Enter' || key === ' ' ? value !== true : undefined),
    // A press beside the box only selects the cell.
    byPress({ target, clientX }, { value }) {
      const box = (target as Element).closest('.ag-cell')?.getBoundingClientRect()
      const isOnBox = box && Math.abs(clientX - (box.left + box.right) / 2) < 12
      return isOnBox ? value !== true : undefined
    },
  },
  {
    types: ['select'],
    draw(cell, { value, property }) {
      const option = findOption(property, value)
      drawChips(cell, option ? [option] : [])
    },
    Panel: ChoicePanel,
  },
  {
    types: ['relation'],
    draw(cell, { value, property, linked }) {
      const table = linked.get(readText(optionOf(property, 'relatedDatabaseId'), ''))
      const names = readList(value).map((id) => (table ? rowTitle(table, String(id)) : '…'))
      drawChips(
        cell,
        names.map((name) => ({ name, color: 'gray' })),
      )
    },
    Panel: ChoicePanel,
  },
]
