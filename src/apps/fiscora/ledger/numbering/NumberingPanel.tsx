import { useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { changesOf } from '#lib/changes.ts'
import { localToday } from '#lib/day.ts'
import {
  clampSequence,
  type NumberSequence,
  previewNumber,
  resetCadences,
} from '#lib/ledger/numbering.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { InvoicingDefaults } from './InvoicingDefaults.tsx'
import { sequences } from './sequences.ts'

export default function NumberingPanel() {
  const { companyId } = useCompanyContext()
  const { query } = sequences.useList(companyId)
  return (
    <div className="flex flex-col gap-8">
      <QueryView
        query={query}
        failure="The number sequences could not be loaded."
        empty={
          <p className="text-muted-foreground">
            A sequence appears here with the first document of its kind.
          </p>
        }
      >
        {(rows) => (
          <div className="flex flex-col gap-3">
            {rows.map((sequence) => (
              <SequenceCard key={sequence.id} sequence={sequence} />
            ))}
          </div>
        )}
      </QueryView>
      <Section
        title="Invoicing defaults"
        description="What new invoices start with, and what follows when they aren't paid."
      >
        <InvoicingDefaults />
      </Section>
    </div>
  )
}

const cadences = Object.entries(resetCadences).map(([value, label]) => ({ value, label }))
const whole = (text: string, fallback: number) => {
  const number = Number.parseInt(text, 10)
  return Number.isNaN(number) ? fallback : number
}

function SequenceCard({ sequence }: { sequence: NumberSequence }) {
  const company = useActiveCompany()
  const canEdit = useMay('settings.edit')
  const [edits, setEdits] = useState<Partial<NumberSequence>>({})
  const copy = { ...sequence, ...edits }
  const changed = changesOf(sequence, copy)
  const isChanged = changed !== undefined
  useDirtyFlag(`fiscora-sequence-${sequence.id}`, isChanged)
  const words = sequence.sequence_type.replaceAll('_', ' ')
  const set = (changes: Partial<NumberSequence>) => setEdits((now) => ({ ...now, ...changes }))

  const save = async () => {
    // Only what was edited: documents draw numbers meanwhile.
    const saved = await sequences.update({
      id: sequence.id,
      ...changesOf(sequence, clampSequence(copy)),
    })
    queryClient.setQueriesData<NumberSequence[]>({ queryKey: ['fiscora-sequences'] }, (list) =>
      list?.map((each) => (each.id === saved.id ? saved : each)),
    )
    setEdits({})
    financeToast.success(`${words} sequence saved`)
  }

  return (
    <Card className="flex flex-col gap-3 p-4">
      <div className="flex min-h-8 items-center gap-2.5">
        <h3 className="font-medium capitalize">{words}</h3>
        <span className="text-muted-foreground">
          Preview:{' '}
          <span className="font-mono text-foreground">
            {previewNumber(copy, localToday(), company?.fiscal_year_start)}
          </span>
        </span>
        {isChanged && <Badge tone="warning">Changed</Badge>}
        {canEdit && (
          <div className="ml-auto flex flex-wrap gap-2">
            {isChanged && (
              <Button variant="ghost" size="sm" onClick={() => setEdits({})}>
                Discard
              </Button>
            )}
            <Button
              size="sm"
              variant={isChanged ? 'default' : 'outline'}
              disabled={!isChanged}
              onClick={() => save().catch(() => {})}
            >
              Save
            </Button>
          </div>
        )}
      </div>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,6.5rem),1fr))] gap-3">
        <Field label="Prefix" disabled={!canEdit}>
          <Input value={copy.prefix} onValueChange={(prefix) => set({ prefix })} />
        </Field>
        <Field label="Separator" disabled={!canEdit}>
          <Input
            value={copy.separator}
            maxLength={3}
            placeholder="—"
            onValueChange={(separator) => set({ separator })}
          />
        </Field>
        <Field label="Next #" disabled={!canEdit}>
          <Input
            type="number"
            min={1}
            value={String(copy.next_number)}
            onValueChange={(text) => set({ next_number: whole(text, 1) })}
          />
        </Field>
        <Field label="Padding" disabled={!canEdit}>
          <Input
            type="number"
            min={0}
            max={10}
            value={String(copy.padding)}
            onValueChange={(text) => set({ padding: whole(text, 0) })}
          />
        </Field>
        <Field label="Suffix" disabled={!canEdit}>
          <Input
            value={copy.suffix}
            maxLength={8}
            placeholder="opt"
            onValueChange={(suffix) => set({ suffix })}
          />
        </Field>
        <Field label="Reset" disabled={!canEdit} className="col-span-2">
          <Select
            value={copy.reset_cadence}
            options={cadences}
            onValueChange={(reset_cadence) => set({ reset_cadence })}
          />
        </Field>
      </div>
    </Card>
  )
}
