import { type ReactNode, useEffect, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useOnLeave } from '#core/ui/useOnLeave.ts'
import { cellOf, selectOptions } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { CellEditor, type CellEditorProps } from '../cells/CellEditor.tsx'
import { plainText, readTyped } from '../cells/editing.ts'
import type { RowRecord } from '../tableRecords.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import { DatePickerField } from './DatePickerField.tsx'
import { MultiSelectButtons, SelectButtons } from './OptionButtons.tsx'
import { RelationPicker } from './RelationPicker.tsx'

interface RowDetailFieldsProps {
  table: InlineDatabase
  row: RowRecord
  canEdit: boolean
}

/** Every column of one row, each with room for its editor. */
export const RowDetailFields = ({ table, row, canEdit }: RowDetailFieldsProps) =>
  table.properties.map((property) => {
    const { id, name } = property
    return (
      <Field key={id} label={name}>
        {editorOf({
          property,
          value: cellOf(row, id),
          linked: table.linked,
          canEdit,
          onChange: (next) => table.changeCell(row.id, id, next),
          onOptions: (options) => void table.changeOptions(property, { options }),
        })}
      </Field>
    )
  })

function editorOf(props: CellEditorProps): ReactNode {
  const { property, value, canEdit, onChange } = props
  if (canEdit) {
    switch (property.type) {
      case 'title':
      case 'text':
      case 'number':
        return <WrittenField {...props} />
      case 'select':
        return <SelectButtons {...props} options={selectOptions(property)} />
      case 'multiselect':
        return <MultiSelectButtons {...props} options={selectOptions(property)} />
      case 'date':
        return <DatePickerField {...props} />
      case 'relation':
        return <RelationPicker {...props} />
    }
  }
  if (property.type === 'checkbox') {
    return (
      <Checkbox
        label={value === true ? 'Checked' : 'Unchecked'}
        checked={value === true}
        disabled={!canEdit}
        onCheckedChange={onChange}
      />
    )
  }
  return <CellEditor {...props} className="border" />
}

/** Someone who writes on is stored all the same. */
const pause = 400

function WrittenField({ property, value, onChange }: CellEditorProps) {
  const text = plainText(property, value)
  const [typed, setTyped] = useState<string>()
  const store = (read = ownWriting.read) => {
    if (typed === undefined || typed === text) return
    const next = read(property, typed)
    if (next !== undefined) onChange(next)
  }
  useOnLeave(store)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what others write is no typing.
  useEffect(() => {
    const timer = setTimeout(store, pause)
    return () => clearTimeout(timer)
  }, [typed])

  const field = {
    value: typed ?? text,
    placeholder: `Enter ${property.type}...`,
    onBlur: () => {
      store(readTyped)
      setTyped(undefined)
    },
  }
  return property.type === 'number' ? (
    <Input {...field} inputMode="decimal" onValueChange={setTyped} />
  ) : (
    <Textarea {...field} onChange={({ target }) => setTyped(target.value)} />
  )
}
