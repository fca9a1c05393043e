/*
 * Brings deals from a table into the CRM. Each row becomes a NewDeal: its stage is looked up by
 * name, its outcome is read from free text, and a closed deal gets a matching probability and
 * closing time. The notice before the import counts the rows whose stage or outcome had to be
 * replaced, using the same lookup as the import.
 */
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { findCurrency } from '#lib/currency.ts'
import { type Day, localToday } from '#lib/day.ts'
import type { Outcome, Stage } from '#lib/deals/deal.ts'
import type { TableField } from '#lib/tables/fields.ts'
import { counted, nameKey } from '#lib/text.ts'
import { useCrm } from '../records/crm.ts'
import type { NewDeal } from '../records/dealActions.ts'

/**
 * The literal types of this list give each record its typed values. The title is required, which
 * is why the import uses it without a fallback while the other columns have one.
 */
const fields = [
  { key: 'title', label: 'Title', required: true, headers: ['Deal', 'Name', 'Opportunity'] },
  {
    key: 'value',
    label: 'Value',
    kind: 'number',
    headers: ['Amount'],
    check: (value: number) => (value < 0 ? 'A value can’t be below zero.' : undefined),
  },
  {
    key: 'currency',
    label: 'Currency',
    // Taken for the workspace's own, 100,000 kr would become $100,000.
    check: (code: string) => (findCurrency(code.trim()) ? undefined : 'No currency code, like USD'),
  },
  { key: 'stage', label: 'Stage' },
  { key: 'companyName', label: 'Company', headers: ['Account', 'Organisation', 'Organization'] },
  { key: 'contactName', label: 'Contact' },
  { key: 'contactEmail', label: 'Contact e-mail', headers: ['Email', 'Mail'] },
  { key: 'closes', label: 'Expected close', kind: 'day', headers: ['Close date'] },
  { key: 'outcome', label: 'Outcome', headers: ['Status'], help: 'Open, won or lost.' },
  { key: 'notes', label: 'Notes' },
] as const satisfies TableField[]

/**
 * "Closed Won" gives won and "Lost" gives lost; a missing, empty or different text gives open.
 */
const outcomeOf = (text = ''): Outcome =>
  /won/i.test(text) ? 'won' : /lost/i.test(text) ? 'lost' : 'open'

/** What was won last year isn't this month's: a closed deal was closed on its closing day. */
const closingOf = (day: Day | null) =>
  day && day < localToday() ? new Date(`${day}T12:00`).toISOString() : undefined

/** Old deals from a file. They set off no mail and no rule. */
export function ImportDealsDialog({ onClose }: { onClose: () => void }) {
  const { stages, importDeals, settings } = useCrm()
  // An empty or unknown name falls back to the first stage. The result is undefined only where
  // there are no stages at all, and the deal then gets an empty stageId.
  const stageOf = (name = ''): Stage | undefined =>
    stages.find((stage) => nameKey(stage.name) === nameKey(name)) ?? stages[0]
  return (
    <TableImportDialog
      title="Import deals"
      noun="deal"
      fields={fields}
      plan={(records) => {
        // The fallback of stageOf is silent, so the found name is compared with the wanted one to
        // notice it. Rows without a stage go to the first one too, but aren't counted.
        const unknown = records.filter(
          ({ values: { stage } }) =>
            stage && nameKey(stageOf(stage)?.name ?? '') !== nameKey(stage),
        )
        const unread = records.filter(
          ({ values: { outcome } }) => outcome && !/open|won|lost/i.test(outcome),
        )
        return (
          <Notice tone={unknown.length + unread.length ? 'warning' : 'info'}>
            {counted(records.length, 'deal')} can be imported. Nobody is written to because of it.
            {unknown.length > 0 &&
              ` ${counted(unknown.length, 'deal')} with a stage that isn’t here will stand in “${stages[0]?.name}”.`}
            {unread.length > 0 &&
              ` ${counted(unread.length, 'deal')} with an outcome other than open, won or lost will be open.`}
          </Notice>
        )
      }}
      onImport={async (records) => {
        const deals = records.map(({ values }): NewDeal => {
          // A deal won with a past close of 2026-05-04 gets probability 100 and closes at local
          // noon of that day; a lost one gets 0. If the day is today, later or missing, closedAt
          // stays undefined. An open deal gets neither field.
          const outcome = outcomeOf(values.outcome)
          return {
            title: values.title,
            value: values.value ?? 0,
            currency: findCurrency((values.currency ?? '').trim())?.code ?? settings.currency,
            stageId: stageOf(values.stage)?.id ?? '',
            companyName: values.companyName ?? '',
            contactName: values.contactName ?? '',
            contactEmail: values.contactEmail ?? '',
            expectedCloseDate: values.closes ?? '',
            outcome,
            ...(outcome !== 'open' && {
              probability: outcome === 'won' ? 100 : 0,
              closedAt: closingOf(values.closes),
            }),
            notes: values.notes ?? '',
          }
        })
        importDeals(deals)
        toast.success(`${counted(deals.length, 'deal')} imported`)
      }}
      onClose={onClose}
    />
  )
}
