import { SearchX } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import {
  columnFieldsForKind,
  type DocumentKindKey,
  documentKinds,
  extractionFieldTable,
  notesFieldsForKind,
} from '#lib/extraction/unifiedExtractionSchema.ts'
import { sum } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { useFields } from '../../../parts/useFields.ts'
import { kindLabel } from '../documentDraft.ts'
import { filterFields, type SchemaFilter } from './filterFields.ts'
import { KindCoverageCard } from './KindCoverageCard.tsx'
import { KindSchemaCard } from './KindSchemaCard.tsx'
import { NumberTile } from './NumberTile.tsx'

const kinds = Object.keys(documentKinds) as DocumentKindKey[]

const choices = [
  { key: 'kinds', label: 'Kinds', options: kinds.map((kind) => [kind, kindLabel(kind)]) },
  {
    key: 'targets',
    label: 'Stored in',
    options: [
      ['column', 'Columns'],
      ['notes', 'Notes'],
    ],
  },
  {
    key: 'types',
    label: 'Types',
    options: ['text', 'number', 'date', 'boolean', 'array'].map((type) => [type, capitalize(type)]),
  },
] as const

/** What can be read from each kind of document, and how much of it the latest readings brought. */
export default function ExtractionDebugView() {
  const [part, setPart] = useState<'coverage' | 'schema'>('coverage')
  const [filter, set] = useFields<SchemaFilter>({ kinds: [], targets: [], types: [], search: '' })
  const shown = kinds
    .map((kind) => ({ kind, fields: filterFields(kind, filter) }))
    .filter(({ fields }) => fields.length > 0)
  const toggle = (key: 'kinds' | 'targets' | 'types', value: string) =>
    set({
      [key]: filter[key].includes(value)
        ? filter[key].filter((each) => each !== value)
        : [...filter[key], value],
    })

  return (
    <>
      <div className="grid shrink-0 grid-cols-4 gap-3 max-md:grid-cols-2">
        <NumberTile label="Unique fields" value={extractionFieldTable.length} />
        <NumberTile
          label="Column mappings"
          value={sum(kinds.map((kind) => columnFieldsForKind(kind).length))}
          tone="sky"
        />
        <NumberTile
          label="Notes mappings"
          value={sum(kinds.map((kind) => notesFieldsForKind(kind).length))}
          tone="amber"
        />
        <NumberTile label="Doc kinds" value={kinds.length} tone="emerald" />
      </div>
      <Toolbar>
        <SegmentedControl
          label="What to see"
          options={[
            { value: 'coverage', label: 'Latest extractions' },
            { value: 'schema', label: 'Fields' },
          ]}
          value={part}
          onValueChange={setPart}
        />
        {part === 'schema' && (
          <SearchField
            label="Search fields"
            value={filter.search}
            onValueChange={(search) => set({ search })}
          />
        )}
      </Toolbar>
      {part === 'schema' && (
        <div className="flex shrink-0 flex-wrap gap-x-6 gap-y-2">
          {choices.map(({ key, label, options }) => (
            <fieldset key={key} className="flex flex-wrap items-center gap-1">
              <legend className="float-left mr-1 text-muted-foreground">{label}</legend>
              {options.map(([value = '', name]) => {
                const isOn = filter[key].includes(value)
                return (
                  <Button
                    key={value}
                    size="sm"
                    variant={isOn ? 'secondary' : 'ghost'}
                    aria-pressed={isOn}
                    onClick={() => toggle(key, value)}
                  >
                    {name}
                  </Button>
                )
              })}
            </fieldset>
          ))}
        </div>
      )}
      {part === 'schema' && shown.length === 0 && (
        <EmptyState icon={SearchX} title="No field fits this choice" />
      )}
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,22rem),1fr))] items-start gap-4 pb-5">
        {part === 'coverage'
          ? kinds.map((kind) => <KindCoverageCard key={kind} kind={kind} />)
          : shown.map(({ kind, fields }) => (
              <KindSchemaCard key={kind} kind={kind} fields={fields} search={filter.search} />
            ))}
      </div>
    </>
  )
}
