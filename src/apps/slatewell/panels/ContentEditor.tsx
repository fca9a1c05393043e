/*
 * Turns the field list of an element's kind into form controls and writes each edit back into the
 * element's content. One component picks a control by the field's kind, and every control reports
 * a small change that is spread over the present content and sent to the board. Text, sliders and
 * multi-line cells go through a draft, so what is being typed or pulled is held apart from the
 * saved value. Rows and lists are never changed in place: each edit hands a new array upwards,
 * until it arrives as the value of one content key.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { readText } from '#lib/read.ts'
import { useBoard } from '../board/boardContext.ts'
import { InlineColorSwatch } from '../colorPicker/ColorField.tsx'
import {
  type ContentRow,
  isChecked,
  newId,
  numberOf,
  rowsIn,
  textOf,
  textsIn,
  withText,
} from '../elements/contentRows.ts'
import type { ContentColumn, ContentField } from '../elements/elementKind.ts'
import { kinds } from '../elements/kinds.ts'
import { percentOf } from '../elements/widgets/dataWidgets.tsx'
import { writeInNew } from '../elements/writeNext.ts'
import type { BoardElement } from '../records/elements.ts'

/** What an element holds, field by field. Nothing for one that is written where it stands. */
export function WidgetContentEditor({ element }: { element: BoardElement }) {
  // The hook runs before the early return below, because React needs the same hooks in the same
  // order at each render.
  const board = useBoard()
  // A type without an entry in kinds, or an entry without fields, gives undefined here, and the
  // editor then shows nothing.
  const fields = kinds.get(element.type)?.fields
  if (!fields) return null
  // The change is spread last, so it wins over the old value of the same key while the other keys
  // of the content are passed along. Two changes to different keys can go in one call.
  const merge = (change: Record<string, unknown>) =>
    board.update(element.id, { content: { ...element.content, ...change } })
  return (
    <div className="flex flex-col gap-3">
      {fields.map((field) => (
        <ContentFieldEditor
          key={field.kind === 'lists' ? 'lists' : field.key}
          field={field}
          content={element.content}
          merge={merge}
        />
      ))}
    </div>
  )
}

interface ContentFieldEditorProps {
  /**
   * The kind decides which other properties a field has. A field of kind lists has no key of its
   * own, since it covers several lists with a key each, which is why its parent uses the word
   * itself as the React key.
   */
  field: ContentField
  content: Record<string, unknown>
  merge: (change: Record<string, unknown>) => void
}

/**
 * Reads from content with a tolerant reader for each kind and gives back through merge under the
 * field's own key. A new field kind needs its own case here; without one the switch falls through
 * and returns nothing.
 */
function ContentFieldEditor({ field, content, merge }: ContentFieldEditorProps) {
  switch (field.kind) {
    case 'text':
      return (
        <Field label={field.label}>
          <DraftInput
            value={readText(content[field.key], '')}
            placeholder={field.placeholder}
            onChange={(text) => merge({ [field.key]: text })}
          />
        </Field>
      )
    case 'choice': {
      // A choice that was never made shows the field's usual option as pressed. That option is
      // only displayed: nothing is written to the content until a button is clicked.
      const current = readText(content[field.key], field.usual ?? '')
      return (
        <Field label={field.label}>
          <div className="flex gap-1">
            {field.options.map(({ value, label, icon: Icon }) => (
              <Button
                key={value}
                variant="outline"
                size="sm"
                aria-pressed={value === current}
                className={cn(
                  'flex-1',
                  value === current && 'border-primary bg-primary-tint text-primary',
                )}
                onClick={() => merge({ [field.key]: value })}
              >
                <Icon aria-hidden /> {label}
              </Button>
            ))}
          </div>
        </Field>
      )
    }
    case 'percent': {
      // One reading serves both the label and the slider, so the two start from the same number.
      const percent = percentOf(content[field.key])
      return (
        <Field label={`${field.label} — ${percent}%`}>
          <PercentSlider
            label={field.label}
            value={percent}
            onChange={(next) => merge({ [field.key]: next })}
          />
        </Field>
      )
    }
    case 'color': {
      // The swatch and the text input beside it edit the same key. An empty colour goes to the
      // swatch as undefined, while the text input shows the usual colour as its placeholder.
      const color = readText(content[field.key], '')
      return (
        <Field label={field.label}>
          <div className="flex items-center gap-2">
            <InlineColorSwatch
              size={32}
              title={field.label}
              value={color || undefined}
              defaultColor={field.usual}
              recentKey={field.recentKey}
              onChange={(next) => merge({ [field.key]: next })}
            />
            <DraftInput
              value={color}
              placeholder={field.usual}
              className="font-mono"
              onChange={(next) => merge({ [field.key]: next })}
            />
          </div>
        </Field>
      )
    }
    // The field brings the label, the columns and the way to make a new row; only the rows
    // themselves come from the content.
    case 'rows':
      return (
        <RowsEditor
          {...field}
          rows={rowsIn(content, field.key)}
          onChange={(rows) => merge({ [field.key]: rows })}
        />
      )
    // Each list is stored under its own content key, so an edit in one list merges that key alone
    // and leaves its neighbours as they were.
    case 'lists':
      return field.lists.map(({ key, label, color }) => (
        <TextListEditor
          key={key}
          label={label}
          color={color}
          items={textsIn(content, key)}
          onChange={(items) => merge({ [key]: items })}
        />
      ))
  }
}

interface DraftInputProps {
  value: string
  /**
   * The second argument is handed on by the draft and is optional, so a plain one-argument handler
   * fits too. The text list below passes it on to withText along with the new text.
   */
  onChange: (text: string, seen?: string) => void
  placeholder?: string
  label?: string
  className?: string
}

function DraftInput({ value, onChange, placeholder, label, className }: DraftInputProps) {
  // The draft expects an event with a target, as a native input would give. The Input here reports
  // plain text, so the text is wrapped in such an object.
  const draft = useDraft(value, onChange)
  return (
    <Input
      aria-label={label}
      placeholder={placeholder}
      value={draft.value}
      onValueChange={(text) => draft.onChange({ target: { value: text } })}
      onBlur={draft.onBlur}
      className={cn('w-full min-w-0', className)}
    />
  )
}

function PercentSlider({
  label,
  value,
  onChange,
}: {
  label: string
  value: number
  onChange: (value: number) => void
}) {
  // The draft works on strings, so the number is turned into text on the way in and back into a
  // number on the way out. Letting go of the slider does for it what leaving the input does for a
  // text draft.
  const draft = useDraft(String(value), (text) => onChange(Number(text)))
  return (
    <Slider
      aria-label={label}
      min={0}
      max={100}
      showsValue={false}
      value={Number(draft.value)}
      onValueChange={(next) => draft.onChange({ target: { value: String(next) } })}
      onValueCommitted={() => draft.onBlur()}
    />
  )
}

interface RowsEditorProps {
  label: string
  columns: readonly ContentColumn[]
  addLabel: string
  /**
   * Gets the number of rows before the new one is added: with three rows present it is called with
   * 3. Its result is spread after the fresh id, so an id it returns itself would win.
   */
  newRow: (count: number) => ContentRow
  rows: readonly ContentRow[]
  onChange: (rows: ContentRow[]) => void
}

function RowsEditor({ label, columns, addLabel, newRow, rows, onChange }: RowsEditorProps) {
  // A single column with several lines is enough to let the whole row wrap inside its own border;
  // otherwise the cells stand side by side on one line. Rows are keyed by their id, and by
  // position when the id is empty.
  const isTall = columns.some(({ type }) => type === 'lines' || type === 'results')
  return (
    <fieldset className="flex flex-col gap-1.5">
      <legend className="mb-1.5 font-medium">{label}</legend>
      {rows.map((row, i) => (
        <div
          key={textOf(row, 'id') || i}
          data-line
          className={cn('flex items-center gap-1.5', isTall && 'flex-wrap rounded-lg border p-2')}
        >
          {columns.map((column) => (
            <CellEditor
              key={column.key}
              column={column}
              row={row}
              label={`${column.label}, row ${i + 1}`}
              onChange={(value) =>
                onChange(rows.map((each, k) => (k === i ? { ...each, [column.key]: value } : each)))
              }
            />
          ))}
          <RemoveButton
            what={`row ${i + 1}`}
            onClick={() => onChange(rows.filter((_, k) => k !== i))}
          />
        </div>
      ))}
      <Button
        variant="outline"
        size="sm"
        className="self-start"
        onClick={({ currentTarget }) =>
          writeInNew(currentTarget.parentElement, () =>
            onChange([...rows, { id: newId(), ...newRow(rows.length) }]),
          )
        }
      >
        <Plus aria-hidden /> {addLabel}
      </Button>
    </fieldset>
  )
}

const RemoveButton = ({ what, onClick }: { what: string; onClick: () => void }) => (
  <IconButton
    icon={X}
    label={`Remove ${what}`}
    size="icon-sm"
    className="shrink-0 text-destructive"
    onClick={onClick}
  />
)

/**
 * The value is unknown because its type follows the column: a boolean, a colour text, a list, a
 * number or a plain text.
 */
interface CellEditorProps {
  column: ContentColumn
  row: ContentRow
  label: string
  onChange: (value: unknown) => void
}

/** "Ship it 40%", and back. */
const writeResult = (result: ContentRow) =>
  `${textOf(result, 'text')} ${numberOf(result, 'progress')}%`
/**
 * Splits a typed line into text and progress. "Ship it 40%" gives "Ship it" and 40, and "Ship it
 * 250%" is capped at 100. A line that does not end in a space, one to three digits and a percent
 * sign fails the pattern, so the defaults apply: "Ship it" is kept whole with progress 0.
 */
const readResult = (line: string): ContentRow => {
  const [, text = line, progress = '0'] = /^(.*?)\s+(\d{1,3})\s*%$/.exec(line) ?? []
  return { text: text.trim(), progress: Math.min(100, Number(progress)) }
}

function CellEditor({ column, row, label, onChange }: CellEditorProps) {
  // A column that names no type is edited as plain text.
  const { key, type = 'text', isNarrow } = column
  if (type === 'checkbox') {
    // The key "checked" is read through isChecked, as the rest of the board's row helpers do it.
    // Under another key only a real true counts, so the text "true" shows an empty box.
    const checked = key === 'checked' ? isChecked(row) : row[key] === true
    return <Checkbox aria-label={label} checked={checked} onCheckedChange={onChange} />
  }
  if (type === 'color') {
    return (
      <InlineColorSwatch
        ariaLabel={label}
        value={textOf(row, key)}
        showAlpha={false}
        onChange={onChange}
      />
    )
  }
  if (type === 'lines' || type === 'results') {
    const isResults = type === 'results'
    // Both kinds are edited as one text with a line for each entry. Results are first written out
    // as text with a percentage, and plain lines are used as they are.
    const lines = isResults ? rowsIn(row, key).map(writeResult) : textsIn(row, key)
    return (
      <DraftLines
        label={column.label}
        value={lines.join('\n')}
        onChange={(text) => {
          // Each line is trimmed and blank ones are dropped, so a stray line break adds no empty
          // entry. Order and repeated lines are kept: "a", an empty line, then " b " becomes the
          // two entries "a" and "b".
          const typed = text
            .split('\n')
            .map((line) => line.trim())
            .filter(Boolean)
          onChange(isResults ? typed.map(readResult) : typed)
        }}
      />
    )
  }
  // Number cells take a comma as the decimal sign: "1,5" is read as 1.5. Text that is no number,
  // and an emptied cell, both become 0.
  return (
    <DraftInput
      label={label}
      placeholder={column.label}
      value={type === 'number' ? String(numberOf(row, key)) : textOf(row, key)}
      onChange={(text) => onChange(type === 'number' ? Number(text.replace(',', '.')) || 0 : text)}
      className={isNarrow ? 'w-16 flex-none' : undefined}
    />
  )
}

function DraftLines({
  label,
  value,
  onChange,
}: {
  label: string
  value: string
  onChange: (text: string) => void
}) {
  // Textarea hands over a real change event, so the draft's handler is attached directly, without
  // the wrapping that DraftInput needs.
  const draft = useDraft(value, onChange)
  return (
    <Textarea
      aria-label={label}
      placeholder={label}
      rows={2}
      value={draft.value}
      onChange={draft.onChange}
      onBlur={draft.onBlur}
      className="w-full text-xs"
    />
  )
}

interface TextListEditorProps {
  label: string
  color: string
  items: readonly string[]
  onChange: (items: string[]) => void
}

/**
 * The items carry no id, so the position is both the React key and the way to tell which item is
 * edited or removed. Adding appends an empty item from inside writeInNew, which also gets the
 * surrounding fieldset.
 */
function TextListEditor({ label, color, items, onChange }: TextListEditorProps) {
  return (
    <fieldset className="flex flex-col gap-1.5">
      <legend className="mb-1.5 flex items-center gap-1.5 font-medium">
        <span className="size-2 rounded-full" style={{ background: color }} />
        {label}
      </legend>
      {items.map((item, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the items are plain texts in an order
        <div key={i} data-line className="flex items-center gap-1.5">
          <DraftInput
            label={`${label}, item ${i + 1}`}
            value={item}
            onChange={(text, seen) => onChange(withText(items, i, text, seen))}
          />
          <RemoveButton
            what={`item ${i + 1}`}
            onClick={() => onChange(items.filter((_, k) => k !== i))}
          />
        </div>
      ))}
      <Button
        variant="ghost"
        size="sm"
        className="self-start"
        onClick={({ currentTarget }) =>
          writeInNew(currentTarget.parentElement, () => onChange([...items, '']))
        }
      >
        <Plus aria-hidden /> Add
      </Button>
    </fieldset>
  )
}
