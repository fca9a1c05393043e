import { useEffect, useRef, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { validateDatabaseFormula } from '#lib/databases/formulas.ts'
import { readCell } from '#lib/databases/propertyTypes.ts'
import { useSheet } from '../../workbook/useSheet.ts'

/** The active cell's whole text, or its column's formula, to read and to change. */
export function FormulaBar() {
  const { data, view, canEdit, grid } = useSheet()
  const { activeCellRef, formulaValue } = view
  const [typed, setTyped] = useState(formulaValue)
  const isTyping = useRef(false)
  useEffect(() => {
    if (!isTyping.current) setTyped(formulaValue)
  }, [formulaValue])

  const submit = () => {
    isTyping.current = false
    const { rowId, property } = view.activeCell ?? {}
    if (!property || typed === formulaValue) return setTyped(formulaValue)
    if (property.type === 'formula') {
      const formula = typed.replace(/^=/, '')
      const check = validateDatabaseFormula(formula, data.properties, 'sheet')
      if (!check.valid) {
        toast.warning('This formula can’t be read', { description: check.error })
        return setTyped(formulaValue)
      }
      view.setFormulaValue(formula)
      const options = { ...(property.options as object), formula }
      void data.onUpdateProperty(property.id, { options })
      return
    }
    const value = readCell(property, typed)
    if (value === undefined) {
      toast.warning(`“${typed}” doesn’t fit the column ${property.name}`)
      return setTyped(formulaValue)
    }
    view.setFormulaValue(typed)
    if (rowId) void data.onUpdateCellValue(rowId, property.id, value)
    else data.onAddRow({ [property.id]: value })
  }

  return (
    <div className="flex h-8 items-center border-b text-xs">
      <output
        aria-label="Active cell"
        className="grid h-full w-16 shrink-0 place-items-center border-r font-medium text-muted-foreground tabular-nums"
      >
        {activeCellRef}
      </output>
      <span aria-hidden className="px-2.5 text-muted-foreground italic">
        ƒx
      </span>
      <input
        data-formula-bar
        aria-label="Formula bar"
        readOnly={!canEdit}
        value={typed}
        onChange={({ target }) => {
          isTyping.current = true
          setTyped(target.value)
        }}
        onBlur={submit}
        onKeyDown={(event) => {
          if (event.key === 'Escape') {
            isTyping.current = false
            setTyped(formulaValue)
          }
          if (event.key === 'Enter') submit()
          if (event.key === 'Enter' || event.key === 'Escape') {
            event.preventDefault()
            grid.current?.focus()
          }
        }}
        className="h-full min-w-0 flex-1 bg-transparent pr-3 font-mono outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
      />
    </div>
  )
}
