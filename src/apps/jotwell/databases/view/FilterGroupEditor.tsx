import { ListFilterPlus, Plus, Trash2, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { comparesNumbers } from '#lib/databases/filledConditions.ts'
import type { FilterCondition, FilterGroup } from '#lib/databases/filters.ts'
import { type SelectOption, selectOptions } from '#lib/databases/model.ts'
import { operatorLabels } from '#lib/databases/operatorLabels.ts'
import { typeOf } from '#lib/databases/propertyTypes.ts'
import type { Day } from '#lib/day.ts'
import { typedNumber } from '#lib/number.ts'
import { readList, readText } from '#lib/read.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import type { PropertyRecord } from '../tableRecords.ts'
import { conditionOn, isFilterGroup, needsValue, newCondition, newGroup } from './filterEdits.ts'

interface FilterGroupEditorProps {
  properties: readonly PropertyRecord[]
  group: FilterGroup
  depth?: number
  onChange: (group: FilterGroup) => void
}

const joins = [
  { value: 'and' as const, label: 'And' },
  { value: 'or' as const, label: 'Or' },
]

export function FilterGroupEditor({
  properties,
  group,
  depth = 0,
  onChange,
}: FilterGroupEditorProps) {
  const { filters, operator } = group
  const put = (next: FilterGroup['filters']) => onChange({ ...group, filters: next })
  const add = (member: FilterCondition | FilterGroup) => put([...filters, member])
  const first = properties[0]
  // A condition on a column that is gone says nothing any more; it stays in the group.
  const shown = filters.filter(
    (member) => isFilterGroup(member) || properties.some(({ id }) => id === member.propertyId),
  )
  return (
    <div className="flex flex-col gap-2">
      {shown.map((member, index) => {
        const replace = (next: FilterCondition | FilterGroup) =>
          put(filters.map((each) => (each === member ? next : each)))
        const remove = () => put(filters.filter((each) => each !== member))
        return (
          <div key={member.id} className="flex items-start gap-2">
            <div className="flex h-8 w-19 shrink-0 items-center text-muted-foreground">
              {index === 0 && 'Where'}
              {index === 1 && (
                <Select
                  aria-label="How conditions join"
                  value={operator}
                  onValueChange={(next) => onChange({ ...group, operator: next })}
                  options={joins}
                  className="w-full"
                />
              )}
              {index > 1 && (operator === 'or' ? 'Or' : 'And')}
            </div>
            {isFilterGroup(member) ? (
              <section className="min-w-0 flex-1 rounded-md border p-2">
                <header className="mb-2 flex items-center justify-between text-muted-foreground">
                  Filter group
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label="Remove filter group"
                    onClick={remove}
                  />
                </header>
                <FilterGroupEditor
                  properties={properties}
                  group={member}
                  depth={depth + 1}
                  onChange={replace}
                />
              </section>
            ) : (
              <FilterConditionRow
                properties={properties}
                condition={member}
                onChange={replace}
                onRemove={remove}
              />
            )}
          </div>
        )
      })}
      <div className="flex gap-1">
        <Button variant="ghost" size="sm" onClick={() => first && add(newCondition(first))}>
          <Plus aria-hidden /> Add filter
        </Button>
        {depth === 0 && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => first && add(newGroup([newCondition(first)]))}
          >
            <ListFilterPlus aria-hidden /> Add filter group
          </Button>
        )}
      </div>
    </div>
  )
}

interface FilterConditionRowProps {
  properties: readonly PropertyRecord[]
  condition: FilterCondition
  onChange: (condition: FilterCondition) => void
  onRemove: () => void
}

function FilterConditionRow({
  properties,
  condition,
  onChange,
  onRemove,
}: FilterConditionRowProps) {
  const property = properties.find(({ id }) => id === condition.propertyId)!
  return (
    <div className="flex min-w-0 flex-1 gap-2">
      <Select
        aria-label="Column"
        value={property.id}
        onValueChange={(id) => {
          const next = properties.find((each) => each.id === id)
          if (next) onChange({ ...condition, ...conditionOn(next) })
        }}
        options={properties.map(({ id, name }) => ({ value: id, label: name }))}
        className="w-32"
      />
      <Select
        aria-label="Condition"
        value={condition.operator}
        onValueChange={(operator) => onChange({ ...condition, operator })}
        options={typeOf(property).operators.map((value) => ({
          value,
          label: operatorLabels[value] ?? value,
        }))}
        className="w-36"
      />
      <div className="w-40">
        {needsValue(condition.operator) && (
          <FilterValueInput
            property={property}
            condition={condition}
            onChange={(value) => onChange({ ...condition, value })}
          />
        )}
      </div>
      <IconButton icon={Trash2} label="Remove filter" onClick={onRemove} />
    </div>
  )
}

interface FilterValueInputProps {
  property: PropertyRecord
  condition: FilterCondition
  onChange: (value: unknown) => void
}

function FilterValueInput({ property, condition, onChange }: FilterValueInputProps) {
  const { value, operator } = condition
  const { type } = property
  if (type === 'multiselect' && operator.startsWith('contains_')) {
    return (
      <OptionMultiPicker
        options={selectOptions(property)}
        chosen={readList(value)}
        onChange={onChange}
      />
    )
  }
  if (type === 'select' || type === 'multiselect') {
    return (
      <Select
        aria-label="Value"
        value={readText(value, '') || null}
        onValueChange={onChange}
        placeholder="Select..."
        options={selectOptions(property).map(({ id, name }) => ({ value: id, label: name }))}
        className="w-full"
      />
    )
  }
  if (type === 'date') {
    return (
      <DatePicker
        aria-label="Value"
        value={(readText(value, '').slice(0, 10) || null) as Day | null}
        onValueChange={(day) => onChange(day && `${day}T00:00:00.000Z`)}
      />
    )
  }
  if (comparesNumbers(type, operator)) {
    return (
      <NumericInput
        aria-label="Value"
        placeholder="Value"
        noFormat
        allowNegative
        value={String(value ?? '')}
        onChange={(text) => onChange(typedNumber(text))}
        className="w-full"
      />
    )
  }
  return (
    <Input
      key={property.id}
      aria-label="Value"
      placeholder="Value"
      defaultValue={String(value ?? '')}
      onValueChange={onChange}
      className="w-full"
    />
  )
}

interface OptionMultiPickerProps {
  options: readonly SelectOption[]
  chosen: readonly unknown[]
  onChange: (chosen: unknown[]) => void
}

function OptionMultiPicker({ options, chosen, onChange }: OptionMultiPickerProps) {
  const shown = options.filter(({ id }) => chosen.includes(id))
  const chip = ({ id, name, color }: SelectOption) => (
    <TagChip key={id} color={color}>
      <span className="truncate">{name}</span>
    </TagChip>
  )
  return (
    <DropdownMenu
      trigger={
        <Button variant="outline" className="w-full justify-start overflow-hidden px-1.5">
          {shown.slice(0, 2).map(chip)}
          {shown.length > 2 && `+${shown.length - 2}`}
          {shown.length === 0 && <span className="px-1 font-normal">Select values...</span>}
        </Button>
      }
    >
      {options.map((option) => (
        <MenuCheckItem
          key={option.id}
          checked={chosen.includes(option.id)}
          onCheckedChange={(isOn) =>
            onChange(isOn ? [...chosen, option.id] : chosen.filter((id) => id !== option.id))
          }
        >
          {chip(option)}
        </MenuCheckItem>
      ))}
      {options.length === 0 && <p className="m-0 px-2 py-1">No options available</p>}
    </DropdownMenu>
  )
}
