import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import { Select } from '#core/ui/Select.tsx'
import { aggregations } from '#lib/databases/aggregates.ts'
import { validateDatabaseFormula } from '#lib/databases/formulas.ts'
import type { Cells, LinkedTables } from '#lib/databases/model.ts'
import { readObject, readText } from '#lib/read.ts'
import type { PropertyRecord } from '../tableRecords.ts'
import { FormulaField } from './FormulaField.tsx'
import { choosableTypes } from './PropertyTypeMenu.tsx'

interface PropertyDialogProps {
  /** The column to change; without it a new one is made. */
  property?: PropertyRecord
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  /** Gives null where it could not be saved; what was typed then stays. */
  onSave: (name: string, type: string, options: Cells) => Promise<unknown>
  onClose: () => void
}

/** The tables of the person's notes, of which a relation names one. */
const databaseNames = () =>
  tableQuery({
    key: ['inline-database-names'],
    tables: ['databases'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('databases')
          .select('id, name, pages!inner(title)')
          .neq('pages.title', '__gridmere_databases__')
          .order('name')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

const optionsOf = (names: Record<string, string>) =>
  Object.entries(names).map(([value, label]) => ({ value, label }))

const typeChoices = choosableTypes.map(([value, { label }]) => {
  const Icon = iconOfType(value)
  return { value, label, icon: <Icon aria-hidden className="text-muted-foreground" /> }
})

export function PropertyDialog({
  property,
  properties,
  linked,
  onSave,
  onClose,
}: PropertyDialogProps) {
  const [name, setName] = useState(property?.name ?? '')
  const [type, setType] = useState(property?.type ?? 'text')
  const [options, setOptions] = useState<Cells>(readObject(property?.options))
  const { data: databases = [] } = useQuery(databaseNames())
  const text = (key: string, fallback = '') => readText(options[key], fallback)
  const set = (key: string) => (value: unknown) => setOptions({ ...options, [key]: value })
  const relations = properties.filter((each) => each.type === 'relation')
  const followed = relations.find(({ id }) => id === text('relationPropertyId'))
  const related = linked.get(readText(readObject(followed?.options).relatedDatabaseId, ''))

  const formula = text('formula')
  const check = type === 'formula' && validateDatabaseFormula(formula, properties)
  const formulaError = check && !check.valid ? check.error : undefined

  /** The settings of the chosen type; the others stay as they were. */
  const settings = (): Cells => {
    const defaults: Record<string, Cells> = {
      relation: { relationType: 'many', isBidirectional: false },
      rollup: { aggregation: 'countAll' },
      formula: { formula: '' },
      rating: { maxRating: 5 },
      progress: { progressDisplay: 'bar' },
      number: { format: 'number' },
    }
    return { ...defaults[type], ...options }
  }
  return (
    <FormDialog
      title={property ? 'Edit property' : 'New column'}
      submitLabel={property ? 'Save' : 'Add column'}
      size="sm"
      canSubmit={name.trim() !== '' && !formulaError}
      onSubmit={async () => {
        const saved = await onSave(name.trim(), type, settings())
        if (saved === null) throw new Error('The column wasn’t saved. Try again.')
      }}
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} autoComplete="off" />
      </Field>
      {!property?.is_title && (
        <Field label="Type">
          <Select value={type} onValueChange={setType} options={typeChoices} />
        </Field>
      )}
      {type === 'number' && (
        <Field label="Format">
          <Select
            value={text('format', 'number')}
            onValueChange={set('format')}
            options={optionsOf({ number: 'Number', currency: 'US dollars', percent: 'Percent' })}
          />
        </Field>
      )}
      {type === 'rating' && (
        <Field label="Stars">
          <Select
            value={String(options.maxRating ?? 5)}
            onValueChange={(most) => set('maxRating')(Number(most))}
            options={optionsOf({ 3: '3', 5: '5', 10: '10' })}
          />
        </Field>
      )}
      {type === 'progress' && (
        <Field label="Shown as">
          <Select
            value={text('progressDisplay', 'bar')}
            onValueChange={set('progressDisplay')}
            options={optionsOf({ bar: 'Bar and number', number: 'Number' })}
          />
        </Field>
      )}
      {type === 'date' && (
        <Checkbox
          label="With a time of day"
          checked={options.includeTime === true}
          onCheckedChange={set('includeTime')}
        />
      )}
      {type === 'formula' && (
        <FormulaField
          formula={formula}
          error={formula.trim() ? formulaError : undefined}
          properties={properties.filter((each) => each.type !== 'formula')}
          onChange={set('formula')}
        />
      )}
      {type === 'relation' && (
        <>
          <Field label="Related table">
            <Select
              value={text('relatedDatabaseId') || null}
              onValueChange={set('relatedDatabaseId')}
              placeholder="Choose a table"
              options={databases.map(({ id, name: label, pages }) => ({
                value: id,
                label,
                detail: pages.title,
              }))}
            />
          </Field>
          <Field label="Each row links to">
            <Select
              value={text('relationType', 'many')}
              onValueChange={set('relationType')}
              options={optionsOf({ many: 'Any number of rows', one: 'One row' })}
            />
          </Field>
          {!property && (
            <Checkbox
              label="Show the links in the related table too"
              checked={options.isBidirectional === true}
              onCheckedChange={set('isBidirectional')}
            />
          )}
        </>
      )}
      {type === 'rollup' && (
        <>
          <Field
            label="Relation"
            help={relations.length ? undefined : 'Add a relation column first.'}
          >
            <Select
              value={text('relationPropertyId') || null}
              onValueChange={set('relationPropertyId')}
              placeholder="Choose a relation"
              options={relations.map((each) => ({ value: each.id, label: each.name }))}
            />
          </Field>
          <Field label="Column there">
            <Select
              value={text('rollupPropertyId') || null}
              onValueChange={set('rollupPropertyId')}
              placeholder="The rows themselves"
              options={(related?.properties ?? []).map((each) => ({
                value: each.id,
                label: each.name,
              }))}
            />
          </Field>
          <Field label="Calculate">
            <Select
              value={text('aggregation', 'countAll')}
              onValueChange={set('aggregation')}
              options={optionsOf(aggregations)}
            />
          </Field>
        </>
      )}
    </FormDialog>
  )
}
