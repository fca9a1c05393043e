import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { type Fact, Facts } from '../kit/Facts.tsx'
import { RecordHead } from '../kit/RecordHead.tsx'
import { DocumentTotals } from './DocumentTotals.tsx'
import type { DocumentKind, DocumentLine, DocumentRow } from './documents.ts'

interface DocumentViewProps {
  title: ReactNode
  status: ReactNode
  /** What stands above the lines: who, when, from what. */
  facts: readonly (Fact | false | undefined)[]
  document: DocumentRow<DocumentKind>
  lines: readonly DocumentLine<DocumentKind>[]
  /** Below the total, such as what is still due. */
  more?: readonly [label: string, amount: number][]
  /** The next step comes last. */
  commands: readonly Command[]
  onClose: () => void
  /** Below the lines: payments, say. */
  children?: ReactNode
}

const amounts = 'text-right tabular-nums'

/** A document that is no draft any more, with what can be done next. */
export function DocumentView({
  title,
  status,
  facts,
  document,
  lines,
  more,
  commands,
  onClose,
  children,
}: DocumentViewProps) {
  const formats = useFinanceFormats()
  const money = (amount: number) => formats.money(amount, document.currency)
  const shown = commands.filter(({ available }) => available !== false)
  const discounts = lines.map((line) =>
    'discount_pct' in line ? line.discount_pct : line.discount_percent,
  )
  const hasDiscounts = lines.some(({ discount_amount }) => discount_amount > 0)
  return (
    <div className="flex flex-col gap-4">
      <RecordHead title={title} status={status} onBack={onClose} commands={shown} />
      <Facts facts={facts} />
      <div className="shrink-0 overflow-x-auto rounded-lg border bg-card">
        <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead hidden={lines.length === 0}>
            <tr className="border-b text-left">
              <th>Description</th>
              <th className={amounts}>Quantity</th>
              <th className={amounts}>Price</th>
              {hasDiscounts && <th className={amounts}>Discount</th>}
              <th className={amounts}>Tax</th>
              <th className={amounts}>Amount</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {lines.map((line, index) => (
              <tr key={line.id}>
                <td>{line.description}</td>
                <td className={amounts}>{formats.figure(line.quantity)}</td>
                <td className={amounts}>{formats.price(line.unit_price, document.currency)}</td>
                {hasDiscounts && (
                  <td className={amounts}>
                    {discounts[index]
                      ? `${formats.figure(discounts[index]!)}%`
                      : line.discount_amount > 0 && money(line.discount_amount)}
                  </td>
                )}
                <td className={amounts}>{line.tax_amount > 0 && money(line.tax_amount)}</td>
                <td className={amounts}>{money(line.amount)}</td>
              </tr>
            ))}
          </tbody>
        </table>
        <DocumentTotals
          {...document}
          more={more}
          className={cn('p-3', lines.length > 0 && 'border-t')}
        />
      </div>
      {children}
      {(document.notes || document.terms) && (
        <div className="grid shrink-0 gap-3">
          {document.notes && <p className="whitespace-pre-line">{document.notes}</p>}
          {document.terms && (
            <p className="whitespace-pre-line text-muted-foreground">{document.terms}</p>
          )}
        </div>
      )}
    </div>
  )
}
