import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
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
/** On a phone these stand below the description, so that the amount stays in view. */
const details = `${amounts} max-sm:hidden`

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
  const hasDiscounts = lines.some(({ discount_amount }) => discount_amount > 0)
  return (
    <div className="flex flex-col gap-4">
      <RecordHead title={title} status={status} onBack={onClose} commands={shown} />
      <Facts facts={facts} />
      <div className="shrink-0 rounded-lg border bg-card">
        <ScrollArea>
          <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
            <thead hidden={lines.length === 0}>
              <tr className="border-b text-left">
                <th>Description</th>
                <th className={details}>Quantity</th>
                <th className={details}>Price</th>
                {hasDiscounts && <th className={details}>Discount</th>}
                <th className={details}>Tax</th>
                <th className={amounts}>Amount</th>
              </tr>
            </thead>
            <tbody className="divide-y">
              {lines.map((line) => {
                const quantity = formats.figure(line.quantity)
                const price = formats.price(line.unit_price, document.currency)
                const percent = 'discount_pct' in line ? line.discount_pct : line.discount_percent
                const discount = percent
                  ? `${formats.figure(percent)}%`
                  : line.discount_amount > 0 && money(line.discount_amount)
                const tax = line.tax_amount > 0 && money(line.tax_amount)
                return (
                  <tr key={line.id}>
                    <td className="max-sm:wrap-anywhere">
                      {line.description}
                      <span className="block text-muted-foreground text-xs sm:hidden">
                        {quantity} × {price}
                        {discount && `, less ${discount}`}
                        {tax && `, tax ${tax}`}
                      </span>
                    </td>
                    <td className={details}>{quantity}</td>
                    <td className={details}>{price}</td>
                    {hasDiscounts && <td className={details}>{discount}</td>}
                    <td className={details}>{tax}</td>
                    <td className={amounts}>{money(line.amount)}</td>
                  </tr>
                )
              })}
            </tbody>
          </table>
        </ScrollArea>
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
