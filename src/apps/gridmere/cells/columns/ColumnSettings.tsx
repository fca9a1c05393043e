import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { aggregations } from '#lib/databases/aggregates.ts'
import {
  type Cells,
  type DatabaseProperty,
  type LinkedTables,
  optionOf,
  type SelectOption,
  selectOptions,
} from '#lib/databases/model.ts'
import { readText } from '#lib/read.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { newOption, optionColorPalette } from './selectOptions.ts'

interface SettingsProps {
  options: Cells
  updateOption: (key: string, value: unknown) => void
}

const choices = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

const numbers = (from: number, to: number, label: (number: number) => string = String) =>
  Array.from({ length: to - from + 1 }, (_, index) => ({
    value: String(from + index),
    label: label(from + index),
  }))

export function NumberFormatSettings({ options, updateOption }: SettingsProps) {
  const format = readText(options.format, 'number')
  return (
    <>
      <Field label="Format">
        <Select
          value={format}
          options={choices({ number: 'Number', currency: 'Currency', percent: 'Percent' })}
          onValueChange={(next) => {
            updateOption('format', next)
            if (next !== 'currency') return
            // Places that only followed what was typed give way to those of money.
            if (!options.decimalPlaces || options.placesFollow) updateOption('decimalPlaces', 2)
            updateOption('placesFollow', undefined)
          }}
        />
      </Field>
      {format === 'currency' && (
        <Field label="Currency symbol">
          <Input
            maxLength={3}
            value={readText(options.currencySymbol, '') || '$'}
            onFocus={({ currentTarget }) => currentTarget.select()}
            onValueChange={(symbol) => updateOption('currencySymbol', symbol)}
          />
        </Field>
      )}
      <Field label="Decimal places">
        <Select
          // Money shows two where none were chosen.
          value={String(options.decimalPlaces ?? (format === 'currency' ? 2 : 0))}
          options={numbers(0, 4)}
          onValueChange={(places) => {
            updateOption('decimalPlaces', Number(places))
            // From now on they are chosen, and typed values don't change them.
            updateOption('placesFollow', undefined)
          }}
        />
      </Field>
    </>
  )
}

interface SelectOptionsEditorProps {
  selectOptions: readonly SelectOption[]
  onChange: (options: SelectOption[]) => void
}

const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

const Dot = ({ color }: { color: string }) => (
  <span style={{ background: shadeOf(color) }} className="size-3 shrink-0 rounded-full" />
)

export function SelectOptionsEditor({ selectOptions: list, onChange }: SelectOptionsEditorProps) {
  const [name, setName] = useState('')
  const change = (id: string, changes: Partial<SelectOption>) =>
    onChange(list.map((option) => (option.id === id ? { ...option, ...changes } : option)))
  const add = () => {
    const typed = name.trim()
    if (!typed) return
    onChange([...list, newOption(typed, list.length)])
    setName('')
  }
  return (
    <fieldset>
      <legend className="mb-1.5 font-medium text-sm">Options</legend>
      <SortableList
        items={list}
        itemId={({ id }) => id}
        itemName={(option) => option.name}
        onReorder={onChange}
        className="max-h-50 overflow-y-auto"
      >
        {(option, handle) => (
          <div className="group flex items-center gap-1 py-0.5">
            {handle}
            <DropdownMenu
              trigger={
                <button
                  type="button"
                  aria-label={`Color of ${option.name}`}
                  className="grid size-7 shrink-0 place-items-center rounded-md hover:bg-accent"
                >
                  <Dot color={option.color} />
                </button>
              }
            >
              {optionColorPalette.map((color) => (
                <MenuItem key={color} onClick={() => change(option.id, { color })}>
                  <span className="flex items-center gap-2">
                    <Dot color={color} /> {capitalised(color)}
                  </span>
                </MenuItem>
              ))}
            </DropdownMenu>
            <Input
              aria-label="Option name"
              value={option.name}
              onValueChange={(next) => change(option.id, { name: next })}
              className="min-w-0 flex-1"
            />
            <IconButton
              icon={Trash2}
              label={`Delete ${option.name}`}
              size="icon-sm"
              onClick={() => onChange(list.filter(({ id }) => id !== option.id))}
              className="not-group-hover:out-of-sight"
            />
          </div>
        )}
      </SortableList>
      <div className="mt-1 flex gap-1">
        <Input
          aria-label="Add option"
          placeholder="Add option..."
          value={name}
          onValueChange={setName}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !name.trim()) return
            event.preventDefault()
            add()
          }}
          className="min-w-0 flex-1"
        />
        <IconButton icon={Plus} label="Add" disabled={!name.trim()} onClick={add} />
      </div>
    </fieldset>
  )
}

const dateFormats = {
  'yyyy-MM-dd': '2025-02-11',
  'MMM d, yyyy': 'Feb 11, 2025',
  'dd/MM/yyyy': '11/02/2025',
  'MM/dd/yyyy': '02/11/2025 (US)',
  'd MMM yyyy': '11 Feb 2025',
  'EEEE, MMM d': 'Tuesday, Feb 11',
}

export function DateSettings({ options, updateOption }: SettingsProps) {
  return (
    <>
      <Switch
        label="Include time"
        checked={options.includeTime === true}
        onCheckedChange={(isOn) => updateOption('includeTime', isOn)}
      />
      <Field label="Date format">
        <Select
          value={readText(options.dateFormat, 'yyyy-MM-dd')}
          options={choices(dateFormats)}
          onValueChange={(pattern) => updateOption('dateFormat', pattern)}
        />
      </Field>
    </>
  )
}

export function RatingSettings({ options, updateOption }: SettingsProps) {
  return (
    <Field label="Max rating">
      <Select
        value={String(options.maxRating ?? 5)}
        options={numbers(1, 10, (count) => `${count} ${count === 1 ? 'star' : 'stars'}`)}
        onValueChange={(most) => updateOption('maxRating', Number(most))}
      />
    </Field>
  )
}

export function ProgressSettings({ options, updateOption }: SettingsProps) {
  return (
    <Field label="Display as">
      <Select
        value={readText(options.progressDisplay, 'bar')}
        options={choices({ bar: 'Progress bar', number: 'Number' })}
        onValueChange={(display) => updateOption('progressDisplay', display)}
      />
    </Field>
  )
}

/** The tables of all workbooks here, of which a relation names one. */
const sheetTables = (workspaceId: string) =>
  tableQuery({
    key: ['gridmere-tables', workspaceId],
    tables: ['sheet_databases', 'sheets'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('sheet_databases')
          .select('database_id, sheet_id, tab_name, sheets!inner(name, workspace_id)')
          .eq('sheets.workspace_id', workspaceId)
          .order('tab_name')
          .order('id')
          .limit(1000)
          .abortSignal(signal),
      ) ?? [],
  })

export function RelationSettings({
  options,
  updateOption,
  workspaceId,
}: SettingsProps & { workspaceId: string }) {
  const { sheet } = useSheet()
  const { data = [] } = useQuery(sheetTables(workspaceId))
  // The other tabs of this workbook are the likeliest.
  const isOwn = ({ sheet_id }: { sheet_id: string }) => sheet_id === sheet.id
  const tables = [...data.filter(isOwn), ...data.filter((table) => !isOwn(table))]
  return (
    <>
      <Field label="Related table">
        <Select
          value={readText(options.relatedDatabaseId, '') || null}
          placeholder="Choose a table"
          options={tables.map(({ database_id, tab_name, sheets }) => ({
            value: database_id,
            label: tab_name || 'Table',
            detail: sheets.name,
          }))}
          onValueChange={(id) => updateOption('relatedDatabaseId', id)}
        />
      </Field>
      <Field label="Relation type">
        <Select
          value={readText(options.relationType, 'many')}
          options={choices({ one: 'One record', many: 'Many records' })}
          onValueChange={(type) => updateOption('relationType', type)}
        />
      </Field>
      <Switch
        label="Bidirectional"
        description="The related table shows the links too."
        checked={options.isBidirectional === true}
        onCheckedChange={(isOn) => updateOption('isBidirectional', isOn)}
      />
    </>
  )
}

interface RollupSettingsProps extends SettingsProps {
  properties: readonly DatabaseProperty[]
  linked: LinkedTables
}

export function RollupSettings({ options, updateOption, properties, linked }: RollupSettingsProps) {
  const relations = properties.filter(({ type }) => type === 'relation')
  const relation = relations.find(({ id }) => id === options.relationPropertyId)
  const related = relation && linked.get(readText(optionOf(relation, 'relatedDatabaseId'), ''))
  const columns = (related?.properties ?? []).map(({ id, name }) => ({ value: id, label: name }))
  return (
    <>
      <Field
        label="Relation property"
        help={relations.length ? undefined : 'Add a relation column first.'}
      >
        <Select
          value={relation?.id ?? null}
          placeholder="Select relation..."
          options={relations.map(({ id, name }) => ({ value: id, label: name }))}
          onValueChange={(id) => updateOption('relationPropertyId', id)}
        />
      </Field>
      {columns.length > 0 && (
        <Field label="Column there">
          <Select
            value={readText(options.rollupPropertyId, '') || null}
            placeholder="The rows themselves"
            options={columns}
            onValueChange={(id) => updateOption('rollupPropertyId', id)}
          />
        </Field>
      )}
      <Field label="Aggregation">
        <Select
          value={readText(options.aggregation, 'count')}
          options={choices(aggregations)}
          onValueChange={(name) => updateOption('aggregation', name)}
        />
      </Field>
    </>
  )
}

interface ColumnSettingsProps extends SettingsProps {
  type: string
  properties: readonly DatabaseProperty[]
  linked: LinkedTables
  workspaceId: string
}

/** The settings that a column of this type has. */
export function ColumnSettings({ type, ...props }: ColumnSettingsProps) {
  const { options, updateOption } = props
  switch (type) {
    case 'number':
      return <NumberFormatSettings {...props} />
    case 'select':
    case 'multiselect':
      return (
        <SelectOptionsEditor
          selectOptions={selectOptions({ id: '', name: '', type, options })}
          onChange={(list) => updateOption('options', list)}
        />
      )
    case 'date':
      return <DateSettings {...props} />
    case 'rating':
      return <RatingSettings {...props} />
    case 'progress':
      return <ProgressSettings {...props} />
    case 'relation':
      return <RelationSettings {...props} />
    case 'rollup':
      return <RollupSettings {...props} />
    case 'formula':
      return (
        <>
          <Field label="Show results as">
            <Select
              value={readText(options.formulaResultType, '') || 'text'}
              options={choices({ text: 'They are', number: 'Numbers', date: 'Dates' })}
              onValueChange={(kind) => updateOption('formulaResultType', kind)}
            />
          </Field>
          {options.formulaResultType === 'number' && <NumberFormatSettings {...props} />}
        </>
      )
  }
  return null
}
