import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { documentAmounts } from '#lib/ledger/migration/documentToWrite.ts'
import type { MigrationPlan, PlanSection } from '#lib/ledger/migration/plan.ts'
import type { DocumentRecord } from '#lib/ledger/migration/records.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { MessageList } from './MessageList.tsx'

interface PlanRow {
  label: string
  /** What will be written, a line for each. */
  lines: string[]
  section: Pick<PlanSection<unknown>, 'skips' | 'errors'>
}

const documentLine = (
  document: DocumentRecord,
  number: string,
  { money, day }: ReturnType<typeof useFinanceFormats>,
) => {
  const { total, open, status } = documentAmounts(document)
  return [
    number || 'Next number',
    document.contact_name,
    day(document.issue_date),
    money(total, document.currency),
    open > 0 ? `${money(open, document.currency)} open` : status,
  ].join(' · ')
}

/** Kind by kind what a plan writes, passes over and refuses. */
export function PlanRows({ plan }: { plan: MigrationPlan }) {
  const formats = useFinanceFormats()
  const { accounts, contacts, items, invoices, bills, journals, autoContacts } = plan
  const rows: PlanRow[] = [
    {
      label: 'Chart of accounts',
      lines: accounts.creates.map(({ code, name }) => `${code} ${name}`.trim()),
      section: accounts,
    },
    {
      label: 'Customers & vendors',
      lines: [
        ...contacts.creates.map(({ name, contact_type }) => `${name} · ${contact_type}`),
        ...autoContacts.map(
          ({ name, contact_type }) => `${name} · ${contact_type}, named by documents alone`,
        ),
      ],
      section: contacts,
    },
    {
      label: 'Items / products',
      lines: items.creates.map(({ name, unit_price }) => `${name} · ${formats.price(unit_price)}`),
      section: items,
    },
    {
      label: 'Invoices',
      lines: invoices.creates.map((each) => documentLine(each, each.invoice_number, formats)),
      section: invoices,
    },
    {
      label: 'Bills',
      lines: bills.creates.map((each) => documentLine(each, each.bill_number, formats)),
      section: bills,
    },
    {
      label: 'Journal entries',
      lines: journals.creates.map(({ entry_number, date, description }) =>
        [entry_number, formats.day(date), description].filter(Boolean).join(' · '),
      ),
      section: journals,
    },
  ].filter(({ lines, section }) => lines.length + section.skips.length + section.errors.length > 0)
  if (rows.length === 0) return null
  return (
    <Card className="divide-y p-0">
      {rows.map(({ label, lines, section: { skips, errors } }) => (
        <Collapsible
          key={label}
          className="px-3 py-1"
          title={
            <>
              <span className="flex-1">{label}</span>
              {lines.length > 0 && <Badge tone="success">{lines.length} new</Badge>}
              {skips.length > 0 && <Badge>{skips.length} skipped</Badge>}
              {errors.length > 0 && <Badge tone="destructive">{errors.length} refused</Badge>}
            </>
          }
        >
          <div className="flex max-h-72 flex-col gap-2 overflow-y-auto">
            <MessageList tone="destructive" messages={errors} most={200} />
            <MessageList tone="neutral" messages={lines} most={200} />
            {skips.length > 0 && (
              <div className="text-xs">
                <p className="font-medium">Skipped: {plural(skips.length, 'record')}</p>
                <MessageList
                  tone="neutral"
                  messages={skips.map((skip) => `${skip.label}: ${skip.reason}`)}
                  most={200}
                />
              </div>
            )}
          </div>
        </Collapsible>
      ))}
    </Card>
  )
}
