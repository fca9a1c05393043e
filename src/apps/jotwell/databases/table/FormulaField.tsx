import { useRef, useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import { functionGuide } from '#lib/formula/functionGuide.ts'
import type { PropertyRecord } from '../tableRecords.ts'

interface FormulaFieldProps {
  formula: string
  error?: string
  /** The columns that it can read. */
  properties: readonly PropertyRecord[]
  onChange: (formula: string) => void
}

const most = 5

/** A formula with what can stand in it: the columns, and the functions that fit the word being written. */
export function FormulaField({ formula, error, properties, onChange }: FormulaFieldProps) {
  const box = useRef<HTMLDivElement>(null)
  const [caret, setCaret] = useState(formula.length)
  const word = /[a-z]*$/i.exec(formula.slice(0, caret))![0].toUpperCase()
  const functions = functionGuide.notes.filter(({ name }) => name.startsWith(word)).slice(0, most)

  /** Puts a text in place of the letters before the caret. */
  const insert = (text: string, replaced = 0) => {
    const field = box.current?.querySelector('textarea')
    onChange(formula.slice(0, caret - replaced) + text + formula.slice(caret))
    const next = caret - replaced + text.length
    setCaret(next)
    setTimeout(() => {
      field?.focus()
      field?.setSelectionRange(next, next)
    })
  }
  return (
    <div ref={box} className="flex flex-col gap-2">
      <Field label="Formula" error={error}>
        <Textarea
          value={formula}
          onChange={({ target }) => {
            onChange(target.value)
            setCaret(target.selectionStart)
          }}
          onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
          placeholder={`{${properties[0]?.name ?? 'Name'}}`}
          spellCheck={false}
          className="font-mono"
        />
      </Field>
      <div className="flex flex-wrap gap-1">
        {properties.map(({ id, name, type }) => {
          const Icon = iconOfType(type)
          return (
            <button
              key={id}
              type="button"
              onClick={() => insert(`{${name}}`)}
              className="flex max-w-40 items-center gap-1 rounded-sm bg-muted px-1.5 py-0.5 text-xs hover:bg-accent"
            >
              <Icon aria-hidden className="size-3 shrink-0 text-muted-foreground" />
              <span className="truncate">{name}</span>
            </button>
          )
        })}
      </div>
      <ul aria-label="Functions">
        {functions.map(({ name, takes, about }) => (
          <li key={name}>
            <button
              type="button"
              onClick={() => insert(`${name}(`, word.length)}
              className="flex w-full items-baseline gap-2 rounded-sm px-1.5 py-0.5 text-left text-xs hover:bg-accent"
            >
              <span className="shrink-0 truncate font-mono">
                {name}({takes})
              </span>
              <span className="truncate text-muted-foreground">{about}</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
