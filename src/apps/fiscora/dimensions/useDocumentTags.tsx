import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import type { ValidationIssue } from '#lib/ledger/issue.ts'
import type { TagColumn } from '#lib/ledger/journal.ts'
import { useLineChoices } from '../ledger/journal/lineChoices.ts'
import { useTags } from './useTags.ts'

type Values = Partial<Record<TagColumn, string | null>>

/**
 * The dimensions of an invoice or a bill: their fields and values, and what is missing when it is posted
 * rather than kept as a draft.
 */
export function useDocumentTags(kind: 'invoice' | 'bill', stored?: Values) {
  // The project stands on the lines, where what it earns and costs is counted.
  const tags = useTags(kind).filter(({ column }) => column !== 'project_id')
  const choices = useLineChoices()
  const [chosen, setChosen] = useState<Values>({})
  const [isAsked, setIsAsked] = useState(false)
  const values: Values = Object.fromEntries(
    tags.map(({ column }) => [column, (chosen[column] ?? stored?.[column]) || null]),
  )
  const missing = tags.filter(({ column, isRequired }) => isRequired && !values[column])

  return {
    values,
    check(status: string | undefined): ValidationIssue[] {
      if (!status) return []
      setIsAsked(true)
      return missing.map(({ label }) => ({
        code: 'missing_dimension',
        message: `Choose a ${label} for this ${kind}.`,
      }))
    },
    fields: tags.map((tag) => {
      const { column, label, isRequired } = tag
      return (
        <Field
          key={column}
          label={label}
          optional={!isRequired}
          error={isAsked && missing.includes(tag) ? `Choose a ${label}.` : undefined}
        >
          <Combobox
            value={values[column] ?? ''}
            options={[
              { value: '', text: '— None —' },
              ...choices[column]
                .filter(({ id, isOffered }) => isOffered || id === values[column])
                .map(({ id, label: text }) => ({ value: id, text })),
            ]}
            onValueChange={(id) => setChosen((now) => ({ ...now, [column]: id }))}
          />
        </Field>
      )
    }),
  }
}
