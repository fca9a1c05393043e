import { cn } from '#core/ui/cn.ts'
import { useFinanceFormats } from '../frame/formats.ts'

interface DocumentTotalsProps {
  subtotal: number
  discount_total: number
  tax_total: number
  total: number
  currency: string
  /** Below the total, such as what is still due. */
  more?: readonly [label: string, amount: number][]
  className?: string
}

/** What a document comes to, right below the column of its amounts. */
export function DocumentTotals({
  subtotal,
  discount_total,
  tax_total,
  total,
  currency,
  more = [],
  className,
}: DocumentTotalsProps) {
  const formats = useFinanceFormats()
  const rows: [label: string, amount: number, look?: string][] = [
    ['Subtotal', subtotal],
    ...(tax_total ? [['Tax', tax_total] as [string, number]] : []),
    ['Total', total, 'font-semibold text-base text-foreground'],
    ...more.map(([label, amount]): [string, number] => [label, amount]),
  ]
  return (
    <dl
      className={cn(
        'ml-auto grid w-full shrink-0 grid-cols-[1fr_auto] items-baseline gap-x-8 gap-y-1 text-right',
        className,
      )}
    >
      {rows.map(([label, amount, look]) => (
        <div key={label} className="col-span-2 grid grid-cols-subgrid items-baseline">
          <dt className="text-muted-foreground">
            {label}
            {label === 'Subtotal' && discount_total > 0 && (
              <> after {formats.money(discount_total, currency)} discount</>
            )}
          </dt>
          <dd className={cn('min-w-24 tabular-nums', look)}>{formats.money(amount, currency)}</dd>
        </div>
      ))}
    </dl>
  )
}
