import {
  type KeyboardEvent,
  type ReactNode,
  useDeferredValue,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { cn } from '#core/ui/cn.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { toast } from '#core/ui/toast.tsx'
import { evaluateFormula } from '#lib/databases/formulas.ts'
import { optionOf, rowPlaces } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { functionGuide } from '#lib/formula/functionGuide.ts'
import { isFormulaError } from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { readObject, readText } from '#lib/read.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { type FormulaMistake, mistakeIn, resultFormat, withFormula } from './checkFormula.ts'
import {
  callAt,
  closeBrackets,
  nameCells,
  nameColumn,
  nameOwnRow,
  referencesIn,
  type StoredPlace,
  type Suggestion,
  suggestionsAt,
  takesReference,
} from './formulaText.ts'
import { referenceColor, showNamedCells } from './namedCells.ts'
import { followPicks } from './pickCells.ts'

interface FormulaEditorProps {
  property: PropertyRecord
  /** The row in which it stands, and whose result is shown; none under the last row. */
  rowId: string | undefined
  /** In the formula bar its help floats below; in a cell it is part of the panel. */
  isInBar?: boolean
  /** Takes the place of the stored formula, as after an equals sign typed over it. */
  typed?: string
  /** Stored or given up. The steps say which cell comes next. */
  onClose: (down: number, right: number) => void
}

interface Picked {
  from: number
  to: number
  anchor: StoredPlace
  end: StoredPlace
}

/** What could not be stored when its editor lost the keyboard, to go on with later. */
const unfinished = new Map<string, string>()

/** A column's formula with all that helps to write it: functions, columns, and cells to point at. */
export function FormulaEditor({ property, rowId, isInBar, typed, onClose }: FormulaEditorProps) {
  const { data, view, databaseId, grid, canEdit } = useSheet()
  const { properties, rows, linked } = data
  const row = (rowId !== undefined && rowPlaces(rows).get(rowId)) || 0
  const stored = readText(optionOf(property, 'formula'), '')

  const field = useRef<HTMLTextAreaElement>(null)
  const listId = useId()
  const [formula, setFormula] = useState(typed ?? unfinished.get(property.id) ?? stored)
  const [caret, setCaret] = useState(formula.length)
  const [picked, setPicked] = useState<Picked>()
  const [chosen, setChosen] = useState(0)
  const [isListClosed, setListClosed] = useState(false)
  const [hasFocus, setFocus] = useState(false)
  /** It was to be stored and couldn't: until then a formula may well end too early. */
  const [isRefused, setRefused] = useState(false)
  const isDone = useRef(false)

  // The bar follows what others store, and what is taken back.
  useEffect(() => {
    const isTyping = field.current === document.activeElement
    if (isInBar && !isTyping && !unfinished.has(property.id)) setFormula(stored)
  }, [isInBar, property.id, stored])

  const references = useMemo(
    () => referencesIn(formula, properties, row),
    [formula, properties, row],
  )
  useEffect(() => {
    if (hasFocus) showNamedCells({ databaseId, areas: references })
    return () => showNamedCells(undefined)
  }, [hasFocus, databaseId, references])

  const isEdited = formula.trim() !== stored.trim()
  const settled = useDeferredValue(formula)
  const mistake = useMemo(
    () => mistakeIn(settled, property, properties),
    [settled, property, properties],
  )
  const result = useMemo(() => {
    if (!settled.trim() || mistake || !rows.length) return undefined
    try {
      const value = evaluateFormula(settled, properties, rows, row, { linked })
      return isFormulaError(value)
        ? { text: `${value.code} ${value.message}`, isError: true }
        : { text: cellText(withFormula(property, settled), value) || 'Empty', isError: false }
    } catch (failure) {
      return { text: String((failure as Error).message), isError: true }
    }
  }, [settled, mistake, properties, rows, row, linked, property])

  const suggestions = useMemo(
    () => (isListClosed ? [] : suggestionsAt(formula, caret, properties)),
    [isListClosed, formula, caret, properties],
  )
  const call = callAt(formula, caret)
  const help = call && functionGuide.sheet.find(({ name }) => name === call.name)

  const nextCaret = useRef<number>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret is put right after each change of the text.
  useLayoutEffect(() => {
    if (nextCaret.current === undefined) return
    field.current?.setSelectionRange(nextCaret.current, nextCaret.current)
    nextCaret.current = undefined
  }, [formula, caret])
  const replace = (from: number, to: number, text: string): number => {
    const end = from + text.length
    setFormula(formula.slice(0, from) + text + formula.slice(to))
    setCaret(end)
    nextCaret.current = end
    setChosen(0)
    return end
  }
  const take = ({ from, text }: Suggestion) => {
    const closes = text.endsWith(')') && formula[caret] === ')' ? 1 : 0
    replace(from, caret + closes, text)
    setPicked(undefined)
  }

  /** Names the cells between two places in the formula, in place of those that were named just before. */
  const point = (anchor: StoredPlace, end: StoredPlace) => {
    const from = picked?.from ?? caret
    const to = replace(from, picked?.to ?? caret, nameCells(anchor, end, row, properties))
    setPicked({ from, to, anchor, end })
  }
  const canPoint = () => picked !== undefined || takesReference(formula, caret)
  const latest = useRef({ point, canPoint, pointAtColumn: (_: number) => {} })
  latest.current = {
    point,
    canPoint,
    pointAtColumn(column) {
      const from = picked?.from ?? caret
      const open = callAt(formula, from)
      const to = replace(from, picked?.to ?? caret, nameColumn(column, open, properties))
      const place = { row, column }
      setPicked({ from, to, anchor: place, end: place })
    },
  }
  const shown = useRef({ rows: view.filteredRows, all: rows, properties })
  shown.current = { rows: view.filteredRows, all: rows, properties }
  useEffect(() => {
    if (!hasFocus) return
    return followPicks({
      canPick: () => latest.current.canPoint(),
      placeOf(rowIndex, columnId) {
        const now = shown.current
        const held = now.rows[rowIndex]
        const column = now.properties.findIndex(({ id }) => id === columnId)
        const place = held && rowPlaces(now.all).get(held.id)
        return place === undefined || column < 0 ? undefined : { row: place, column }
      },
      onCells: (anchor, end) => latest.current.point(anchor, end),
      onColumn(columnId) {
        const column = shown.current.properties.findIndex(({ id }) => id === columnId)
        if (column >= 0) latest.current.pointAtColumn(column)
      },
    })
  }, [hasFocus])

  /** Moves the pointed cell by the arrows, over the rows and columns in view. */
  const step = (down: number, right: number, extend: boolean) => {
    const columns = (grid.current?.layout().columns ?? []).map(({ id }) => id)
    const from = picked?.end ?? { row, column: properties.indexOf(property) }
    const held = rows[from.row]
    const places = rowPlaces(view.filteredRows)
    const at = (held && places.get(held.id)) ?? 0
    const next = view.filteredRows[clamp(at + down, 0, view.filteredRows.length - 1)]
    const column = columns.indexOf(properties[from.column]?.id ?? '')
    const columnId = columns[clamp(column + right, 0, columns.length - 1)]
    const end = {
      row: (next && rowPlaces(rows).get(next.id)) ?? 0,
      column: properties.findIndex(({ id }) => id === columnId),
    }
    point(extend && picked ? picked.anchor : end, end)
    if (next && columnId) grid.current?.reveal(next.id, columnId)
  }

  const store = (): FormulaMistake | undefined => {
    const written = closeBrackets(formula.trim().replace(/^=\s*/, ''))
    const next = nameOwnRow(written, stored, row, properties)
    const wrong = mistakeIn(next, property, properties)
    if (wrong) return wrong
    unfinished.delete(property.id)
    const held = properties.find(({ id }) => id === property.id)
    if (!held || (next === stored && held.type === 'formula')) return undefined
    const options = readObject(held.options)
    const isNew = next !== '' && !readText(options.formula, '') && !options.formulaResultType
    void data.onUpdateProperty(property.id, {
      ...(held.type !== 'formula' && { type: 'formula' }),
      options: {
        ...options,
        ...(isNew && resultFormat(next, properties, rows, row)),
        formula: next,
      },
    })
    return undefined
  }
  const finish = (down: number, right: number) => {
    if (store()) return setRefused(true)
    isDone.current = true
    onClose(down, right)
  }
  const giveUp = () => {
    isDone.current = true
    unfinished.delete(property.id)
    setFormula(stored)
    onClose(0, 0)
  }

  const follow = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event
    const vertical = { ArrowUp: -1, ArrowDown: 1 }[key] ?? 0
    const sideways = { ArrowLeft: -1, ArrowRight: 1 }[key] ?? 0
    const suggestion = suggestions[chosen]
    if (suggestion && vertical)
      setChosen((chosen + vertical + suggestions.length) % suggestions.length)
    else if (suggestion && (key === 'Tab' || key === 'Enter')) take(suggestion)
    else if (suggestion && key === 'Escape') setListClosed(true)
    else if (key === 'Enter' && !altKey) finish(shiftKey ? -1 : 1, 0)
    else if (key === 'Tab') finish(0, shiftKey ? -1 : 1)
    else if (key === 'Escape') giveUp()
    else if ((vertical || sideways) && !ctrlKey && !metaKey && canPoint()) {
      step(vertical, sideways, shiftKey)
    } else return
    event.preventDefault()
  }

  const parts: ReactNode[] = []
  let done = 0
  for (const { from, to, shade } of references) {
    if (from < done) continue
    parts.push(formula.slice(done, from))
    parts.push(
      <span
        key={from}
        style={{ color: `color-mix(in oklab, ${referenceColor(shade)} 80%, var(--foreground))` }}
      >
        {formula.slice(from, to)}
      </span>,
    )
    done = to
  }
  parts.push(formula.slice(done), '\u200b')

  const textClass =
    'col-start-1 row-start-1 whitespace-pre-wrap break-words font-mono text-[13px] leading-5'
  const isGoingOn = mistake?.at !== undefined && mistake.at >= formula.trimEnd().length
  const told = isGoingOn && !isRefused ? undefined : mistake
  const message =
    (told && sayMistake(told, formula)) ??
    (result && `${result.isError ? '' : `Row ${row + 1}: `}${result.text}`) ??
    'Press a cell, or move to it with the arrow keys, to name it here.'
  return (
    <div className={cn('relative', isInBar ? 'min-w-0 flex-1 self-stretch' : 'w-100 max-w-full')}>
      <div
        className={cn(
          'grid max-h-40 overflow-y-auto',
          isInBar ? 'min-h-full items-center' : 'rounded-md border bg-field px-2.5 py-1.5',
          'focus-within:border-ring focus-within:ring-2 focus-within:ring-ring focus-within:ring-inset',
        )}
      >
        <pre aria-hidden className={cn(textClass, isInBar && 'px-2 py-1.5')}>
          {parts}
        </pre>
        <textarea
          ref={field}
          // The panel opens for this field.
          // biome-ignore lint/a11y/noAutofocus: see above.
          autoFocus={!isInBar || typed !== undefined}
          data-formula-bar={isInBar || undefined}
          role="combobox"
          aria-label={isInBar ? 'Formula bar' : `Formula of ${property.name}`}
          aria-expanded={suggestions.length > 0}
          aria-controls={listId}
          aria-activedescendant={suggestions.length ? `${listId}-${chosen}` : undefined}
          aria-invalid={mistake ? true : undefined}
          readOnly={!canEdit}
          spellCheck={false}
          autoComplete="off"
          rows={1}
          value={formula}
          onFocus={({ currentTarget }) => {
            isDone.current = false
            setFocus(true)
            if (!isInBar && typed === undefined) currentTarget.select()
            else currentTarget.setSelectionRange(formula.length, formula.length)
          }}
          onBlur={() => {
            setFocus(false)
            setPicked(undefined)
            if (isDone.current || !isEdited || !canEdit) return
            const wrong = store()
            if (!wrong) return
            unfinished.set(property.id, formula)
            toast.warning(`The formula of ${property.name} isn’t stored yet`, {
              description: `${wrong.message}. It waits in the editor as you left it.`,
            })
          }}
          onChange={({ target }) => {
            setFormula(target.value)
            setRefused(false)
            setCaret(target.selectionStart)
            setPicked(undefined)
            setListClosed(false)
            setChosen(0)
          }}
          onSelect={({ currentTarget }) => {
            const { selectionStart } = currentTarget
            if (selectionStart === caret) return
            setCaret(selectionStart)
            setPicked(undefined)
          }}
          onKeyDown={follow}
          className={cn(
            textClass,
            'size-full resize-none overflow-hidden bg-transparent text-transparent caret-foreground outline-none',
            isInBar && 'px-2 py-1.5',
          )}
        />
      </div>
      {(hasFocus || !isInBar) && canEdit && (
        <div
          className={cn(
            'flex flex-col gap-1.5 text-xs',
            isInBar
              ? cn(popupClass, 'absolute top-full left-0 z-40 mt-1 w-110 max-w-full p-2')
              : 'pt-2',
          )}
        >
          {suggestions.length > 0 && (
            <div id={listId} role="listbox" aria-label="Suggestions" className="-mx-1">
              {suggestions.map((suggestion, index) => (
                <button
                  type="button"
                  tabIndex={-1}
                  key={`${suggestion.kind} ${suggestion.name}`}
                  id={`${listId}-${index}`}
                  role="option"
                  aria-selected={index === chosen}
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => take(suggestion)}
                  className={cn(
                    'flex h-7 w-full items-center gap-2 rounded-sm px-2 text-left',
                    index === chosen && 'bg-accent',
                  )}
                >
                  <span className="shrink-0 font-medium font-mono">
                    {suggestion.kind === 'column' ? `{${suggestion.name}}` : suggestion.name}
                  </span>
                  <span className="min-w-0 truncate text-muted-foreground">{suggestion.about}</span>
                </button>
              ))}
            </div>
          )}
          {help && call && (
            <p className="px-1">
              <span className="font-mono">
                {help.name}(
                {help.takes.split(', ').map((part, index, all) => (
                  <span
                    // biome-ignore lint/suspicious/noArrayIndexKey: the parts keep their order.
                    key={index}
                    className={cn(
                      index === Math.min(call.argument, all.length - 1) &&
                        'font-semibold underline',
                    )}
                  >
                    {part}
                    {index < all.length - 1 && ', '}
                  </span>
                ))}
                )
              </span>
              <span className="block text-muted-foreground">{help.about}</span>
            </p>
          )}
          {suggestions.length === 0 && (
            <p
              role="status"
              className={cn(
                'px-1 text-muted-foreground',
                (told || result?.isError) && 'text-destructive',
              )}
            >
              {message}
            </p>
          )}
        </div>
      )}
    </div>
  )
}

/** With the place where it is, unless the message repeats what stands there. */
const sayMistake = ({ message, at }: FormulaMistake, formula: string): string =>
  at === undefined || at >= formula.length || message.includes('“')
    ? message
    : `${message}, at “${formula.slice(at, at + 12)}”`
