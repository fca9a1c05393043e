import { useEffect, useRef, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { canBecomeFormula } from '../../cells/formula/checkFormula.ts'
import { FormulaEditor } from '../../cells/formula/FormulaEditor.tsx'
import { useSheet } from '../../workbook/useSheet.ts'

/** The active cell's whole text, or its column's formula, to read and to change. */
export function FormulaBar() {
  const { data, view, canEdit, grid } = useSheet()
  const { activeCellRef, formulaValue } = view
  const [typed, setTyped] = useState(formulaValue)
  const isTyping = useRef(false)
  /** The column in which a formula was begun by an equals sign. */
  const [begun, setBegun] = useState<string>()
  const active = data.properties.find(({ id }) => id === view.activeCell?.property.id)
  const isFormula = active && (active.type === 'formula' || active.id === begun)
  useEffect(() => {
    if (!isTyping.current) setTyped(formulaValue)
  }, [formulaValue])

  const submit = () => {
    isTyping.current = false
    const { rowId, property } = view.activeCell ?? {}
    if (!property || typed === formulaValue) return setTyped(formulaValue)
    const value = ownWriting.read(property, typed)
    if (value === undefined) {
      toast.warning(`“${typed}” doesn’t fit the column ${property.name}`)
      return setTyped(formulaValue)
    }
    view.setFormulaValue(typed)
    if (rowId) void data.onUpdateCellValue(rowId, property.id, value)
    else data.onAddRow({ [property.id]: value })
  }

  return (
    <div className="flex min-h-8 items-stretch border-b text-xs">
      <output
        aria-label="Active cell"
        className="grid w-16 shrink-0 place-items-center border-r font-medium text-muted-foreground tabular-nums"
      >
        {activeCellRef}
      </output>
      <span aria-hidden className="self-center px-2.5 text-muted-foreground italic">
        ƒx
      </span>
      {isFormula ? (
        <FormulaEditor
          key={active.id}
          isInBar
          property={active}
          rowId={view.activeCell?.rowId}
          typed={active.id === begun ? '=' : undefined}
          onClose={() => {
            setBegun(undefined)
            grid.current?.focus()
          }}
        />
      ) : (
        <input
          data-formula-bar
          aria-label="Formula bar"
          readOnly={!canEdit}
          value={typed}
          onChange={({ target }) => {
            if (target.value === '=' && active && canBecomeFormula(active, data.rows)) {
              return setBegun(active.id)
            }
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
          className="h-8 min-w-0 flex-1 bg-transparent px-2 font-mono text-[13px] outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
        />
      )}
    </div>
  )
}
