/*
 * Builds register fields whose value is a list but passes through the form as one JSON string.
 * Each builder spreads the caller's field first and sets kind, width and `list` after it, so that
 * a caller can't change those. Its `input` parses `value` on the way in and hands `onChange` a new
 * string on the way out. Nothing else is kept here, except for the sentences, whose raw text is
 * held beside the value while somebody types.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { RegisterField } from '#core/registers/register.ts'
import { AddedRows } from '#core/ui/AddedRows.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { OutsideField } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'

interface ListField<Key> {
  key: Key
  label: string
  help?: string
}
/** Whatever else the rows have. */
type FieldOf<Key extends string> = RegisterField<{ [key in Key]?: unknown }>

/** A field that holds a list of sentences, one a line. */
export const linesField = <Key extends string>(field: ListField<Key>): FieldOf<Key> => ({
  help: 'One a line.',
  ...field,
  kind: 'data',
  isWide: true,
  list: false,
  // A component of its own, unlike the inputs written inline below, because it holds state with a
  // hook.
  input: (props) => <LinesInput {...props} />,
})

/**
 * Blank text has to be caught first, because `JSON.parse` throws on it. The item type is the
 * caller's word: the parsed value is not checked against it.
 */
const readItems = <Item,>(value: string): Item[] => (value ? JSON.parse(value) : [])

/**
 * Reads `value` only when it mounts; a later change of it from outside doesn't reach the textarea.
 */
function LinesInput({ value, onChange }: { value: string; onChange: (value: string) => void }) {
  // What is typed stays as it is, its empty lines too, until the dialog closes.
  const [text, setText] = useState(() => readItems<string>(value).join('\n'))
  return (
    <Textarea
      value={text}
      onChange={({ target }) => {
        setText(target.value)
        // Typing "a", an empty line and " b " reports ["a","b"], while the textarea keeps all
        // three lines. If the cleaned list were written back into the text, a new line would
        // vanish as soon as it was begun.
        const lines = target.value.split('\n').map((line) => line.trim())
        onChange(JSON.stringify(lines.filter(Boolean)))
      }}
    />
  )
}

/**
 * One input of a row: a day if `isDay` is set, else a select if there are choices, else plain
 * text.
 */
export interface ItemPart {
  /**
   * Must not be `id`, since the parts are spread after a new row's id and would replace it.
   */
  key: string
  label: string
  /**
   * A new row begins with the first of these; parts without choices begin empty.
   */
  choices?: readonly { value: string; label: string }[]
  /**
   * The row keeps a cleared day as an empty string, which the picker gets as null.
   */
  isDay?: boolean
}

/** A field that holds rows of its own, such as the tasks of a workstream. */
export const itemsField = <Key extends string>(
  noun: string,
  parts: readonly ItemPart[],
  field: ListField<Key>,
): FieldOf<Key> => ({
  ...field,
  kind: 'data',
  isWide: true,
  list: false,
  // A change copies the row with one key replaced, so its id and other parts stay. Up to three
  // parts keep to one line from the `sm` width on; with four or more the row may wrap at any
  // width.
  input: ({ value, onChange }) => (
    <OutsideField>
      <AddedRows
        noun={noun}
        items={readItems<Record<string, string>>(value)}
        newItem={() => ({
          id: crypto.randomUUID(),
          ...Object.fromEntries(parts.map(({ key, choices }) => [key, choices?.[0]?.value ?? ''])),
        })}
        onChange={(items) => onChange(JSON.stringify(items))}
      >
        {(item, change, remove) => (
          <div
            className={cn(
              'flex flex-wrap items-center gap-2',
              parts.length > 3 ? 'pb-2' : 'sm:flex-nowrap',
            )}
          >
            {parts.map(({ key, label, choices, isDay }, i) =>
              isDay ? (
                <DatePicker
                  key={key}
                  aria-label={label}
                  placeholder={label}
                  className="w-36 shrink-0"
                  value={(item[key] || null) as Day | null}
                  onValueChange={(day) => change({ ...item, [key]: day ?? '' })}
                />
              ) : choices ? (
                <Select
                  key={key}
                  aria-label={label}
                  className="w-36 shrink-0"
                  options={[...choices]}
                  value={item[key] ?? ''}
                  onValueChange={(chosen) => change({ ...item, [key]: chosen })}
                />
              ) : (
                <Input
                  key={key}
                  aria-label={label}
                  placeholder={label}
                  // What it is about has a line of its own above many details.
                  className={cn(parts.length > 3 && (i === 0 ? 'basis-full' : 'flex-1'))}
                  value={item[key] ?? ''}
                  onValueChange={(typed) => change({ ...item, [key]: typed })}
                />
              ),
            )}
            <IconButton icon={Trash2} label="Remove" size="icon-sm" onClick={remove} />
          </div>
        )}
      </AddedRows>
    </OutsideField>
  ),
})

/** A field that holds any number of a few choices. */
export const severalField = <Key extends string>(
  choices: readonly { value: string; label: string }[],
  field: ListField<Key>,
): FieldOf<Key> => ({
  ...field,
  kind: 'data',
  isWide: true,
  list: false,
  // The chosen values are stored as an array of strings, without their labels.
  input: ({ value, onChange }) => (
    <div className="flex flex-wrap gap-x-5 gap-y-1.5">
      <CheckboxList
        options={choices}
        value={readItems<string>(value)}
        onValueChange={(chosen) => onChange(JSON.stringify(chosen))}
      />
    </div>
  ),
})
