import { useEffect, useRef, useState } from 'react'
import { useCommands } from '#core/ui/commands.ts'
import { toast } from '#core/ui/toast.tsx'
import { useOnLeave } from '#core/ui/useOnLeave.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { columnIndex } from '#lib/formula/reference.ts'
import { canBecomeFormula } from '../../cells/formula/checkFormula.ts'
import { FormulaEditor } from '../../cells/formula/FormulaEditor.tsx'
import { useSheet } from '../../workbook/useSheet.ts'

/** The active cell's whole text, or its column's formula, to read and to change. */
export function FormulaBar() {
  const { data, view, canEdit, grid } = useSheet()
  const { formulaValue } = view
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

  useOnLeave(() => {
    if (isTyping.current) submit()
  })

  return (
    <div className="flex min-h-8 items-stretch border-b text-xs">
      <CellName />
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
        // Several lines, since a single one would drop the breaks that stand in the cell.
        <textarea
          data-formula-bar
          rows={1}
          spellCheck={false}
          aria-label="Formula bar"
          // Until the sheet is open, no cell would take it.
          readOnly={!canEdit || !active}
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
            if (event.key === 'Enter' && event.altKey) {
              event.preventDefault()
              const { selectionStart, selectionEnd } = event.currentTarget
              event.currentTarget.setRangeText('\n', selectionStart, selectionEnd, 'end')
              isTyping.current = true
              return setTyped(event.currentTarget.value)
            }
            if (event.key === 'Enter') submit()
            if (event.key === 'Enter' || event.key === 'Escape') {
              event.preventDefault()
              grid.current?.focus()
            }
          }}
          className="h-8 max-h-40 min-w-0 flex-1 resize-none overflow-hidden bg-transparent px-2 py-1.5 font-mono text-[13px] leading-5 outline-none focus:field-sizing-content focus:h-auto focus:overflow-auto focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
        />
      )}
    </div>
  )
}

/** Which cell is active. Another one's name typed over it leads there. */
function CellName() {
  const { data, view, grid } = useSheet()
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState<string>()
  useCommands([
    {
      id: 'gridmere.go-to-cell',
      label: 'Go to a cell',
      shortcut: '⌘G',
      group: 'Spreadsheet',
      run: () => field.current?.focus(),
    },
  ])
  const goTo = () => {
    const named = readPlace(typed ?? '')
    setTyped(undefined)
    if (!named) return grid.current?.focus()
    const property =
      named.column === undefined ? view.activeCell?.property : data.properties[named.column]
    const rowId = named.row === undefined ? view.activeCell?.rowId : data.rows[named.row]?.id
    const isShown =
      property && (rowId === undefined || view.filteredRows.some(({ id }) => id === rowId))
    if (!isShown || (rowId === undefined && named.row !== undefined)) {
      toast.info(`There is no cell ${typed?.trim().toUpperCase()} in this view`)
    } else grid.current?.goTo(rowId, property.id)
    grid.current?.focus()
  }
  return (
    <input
      ref={field}
      aria-label="Active cell"
      spellCheck={false}
      value={typed ?? view.activeCellRef}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => setTyped(undefined)}
      onKeyDown={(event) => {
        if (event.key === 'Escape') setTyped(undefined)
        if (event.key === 'Enter') goTo()
        if (event.key === 'Escape') grid.current?.focus()
      }}
      className="w-16 shrink-0 border-r bg-transparent text-center font-medium text-muted-foreground tabular-nums outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
    />
  )
}

/** "C500", or only a column or a row, counted from 0. */
function readPlace(text: string): { column?: number; row?: number } | undefined {
  const [, letters, digits] = /^\s*([a-z]{0,3})([1-9]\d*)?\s*$/i.exec(text) ?? []
  if (!letters && !digits) return undefined
  return {
    ...(letters && { column: columnIndex(letters.toUpperCase()) }),
    ...(digits && { row: Number(digits) - 1 }),
  }
}
