/*
 * Takes a spreadsheet of deals, companies or people into the fund. The table dialog supplies the
 * records, and buildImportRecords turns them into a plan of what to add, what is known already and
 * which words or currencies need attention. The plan is shown first and built again at import,
 * both times from the current data and the exchange rates typed here.
 */
import { useState } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { TableField } from '#lib/tables/fields.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { buildImportRecords } from './buildImportRecords.ts'
import { type ImportKind, importFields } from './importFields.ts'

const nouns = { deals: 'deal', companies: 'company', people: 'person' }
/**
 * The kinds are plurals themselves, so only a count of one needs the other word: 1 company, but 3
 * companies and 0 companies.
 */
const many = (count: number, kind: ImportKind) =>
  `${writeFigure(count)} ${count === 1 ? nouns[kind] : kind}`

interface ImportDialogProps {
  kind: ImportKind
  onClose: () => void
}

/** Brings in a spreadsheet. What can't be read, and what is here already, is named before anything is stored. */
export function ImportDialog({ kind, onClose }: ImportDialogProps) {
  const { deals, companies, people, stages, addImported } = useDealFlowState()
  // Dollars per unit of each currency code, kept as typed; planOf turns them into numbers.
  const [worth, setWorth] = useState<Readonly<Record<string, string>>>({})
  // Shared by preview and import so that both follow the same rules. A rate typed since the last
  // render changes the plan at the next one.
  const planOf = (records: readonly { values: object }[]) =>
    buildImportRecords(
      kind,
      records.map(({ values }) => values as never),
      {
        deals,
        companies,
        people,
        stages,
        rates: Object.fromEntries(
          Object.entries(worth).map(([code, dollars]) => [code, Number(dollars)]),
        ),
      },
    )
  return (
    <TableImportDialog
      title={`Import ${kind}`}
      noun="row"
      fields={importFields[kind] as readonly TableField[]}
      plan={(records) => {
        const plan = planOf(records)
        // When companies are imported, plan.companies is the import itself and was counted
        // already. For deals and people it holds the companies added along with them.
        const further = kind === 'companies' ? 0 : plan.companies.length
        return (
          <>
            <p className="text-muted-foreground">
              {many(plan[kind].length, kind)} will be added
              {further > 0 && `, with ${many(further, 'companies')} that they name`}
              {plan.known.length > 0 &&
                `; ${counted(plan.known.length, 'row')} left out, as they are here already`}
              .
            </p>
            {plan.known.length > 0 && (
              <p className="text-muted-foreground text-xs">
                Left out: {plan.known.slice(0, 12).join(', ')}
                {plan.known.length > 12 && ` and ${writeFigure(plan.known.length - 12)} more`}.
              </p>
            )}
            {plan.currencies.size > 0 && (
              <div className="flex flex-wrap gap-3">
                {[...plan.currencies].map((code) => (
                  <Field key={code} label={`One ${code} in dollars`} className="w-44">
                    <NumericInput
                      step="any"
                      prefix="$"
                      value={worth[code] ?? ''}
                      onChange={(dollars) => setWorth((now) => ({ ...now, [code]: dollars }))}
                    />
                  </Field>
                ))}
              </div>
            )}
            {plan.invested.length > 0 && (
              <Notice tone="warning" title="The file doesn’t say when you invested">
                The holdings of {plan.invested.slice(0, 8).join(', ')}
                {plan.invested.length > 8 && ` and ${writeFigure(plan.invested.length - 8)} more`}{' '}
                begin today. Correct their days in the portfolio.
              </Notice>
            )}
            {kind === 'deals' &&
              records.some(({ values }) => 'outcome' in values && values.outcome) && (
                <p className="text-muted-foreground text-xs">
                  What the committee decided isn’t taken from files: whoever decides enters it.
                </p>
              )}
            {plan.replaced.size > 0 && (
              <Notice tone="warning" title="Some words are in none of the fund’s lists">
                {[...plan.replaced]
                  .slice(0, 8)
                  .map(([from, to]) => `“${from}” becomes ${to}`)
                  .join(', ')}
                {plan.replaced.size > 8 && ` and ${plan.replaced.size - 8} more`}.
              </Notice>
            )}
          </>
        )
      }}
      onImport={async (records) => {
        // Planned afresh from the records handed over, since the preview's plan isn't kept.
        const plan = planOf(records)
        // Finds the first currency without a usable rate. A code never filled in gives NaN, which
        // fails every comparison, so the negated test catches it along with empty, zero and
        // negative entries.
        const unknown = [...plan.currencies].find((code) => !(Number(worth[code]) > 0))
        // Throws before addImported is reached, so one missing rate means that nothing is stored,
        // not even the rows in dollars.
        if (unknown) {
          throw new Error(`The fund counts in dollars. Say what one ${unknown} is worth in them.`)
        }
        await addImported(plan)
        // Comes after the await, so a failed import shows no success. The count leaves out known
        // rows and, for deals and people, the companies added with them.
        toast.success(`Imported ${plan[kind].length} ${kind}`, {
          description: 'Data has been added to your workspace.',
        })
      }}
      onClose={onClose}
    />
  )
}
