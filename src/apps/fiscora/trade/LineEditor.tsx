import { Package, X } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { bookedDigits } from '#lib/currency.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { AccountPicker } from '../ledger/accounts/AccountPicker.tsx'
import { accounts as accountRecords } from '../ledger/accounts/accounts.ts'
import {
  contacts as contactRecords,
  items as itemRecords,
  taxRates as taxRateRecords,
} from './choices.ts'
import { DocumentTotals } from './DocumentTotals.tsx'
import {
  type EditorLine,
  priceAt,
  priceEditorLine,
  totalsOf,
  withEmptyLine,
} from './editorLines.ts'

// On a phone the figures stand below the item.
const grid = 'grid grid-cols-4 items-center gap-1.5 px-2'
const ownRow = '@max-xl:col-span-4'
// The least widths fit the smallest window, and leave the item most of the room.
const plain =
  '@xl:grid-cols-[minmax(7rem,6fr)_minmax(3.75rem,0.8fr)_minmax(5rem,1.1fr)_minmax(3.5rem,0.8fr)_minmax(5.25rem,1.3fr)_minmax(5.75rem,1.3fr)_1.75rem]'
const withAccount =
  '@xl:grid-cols-[minmax(6rem,3.5fr)_minmax(5rem,2.5fr)_minmax(3.75rem,0.8fr)_minmax(4.5rem,1.1fr)_minmax(3.25rem,0.8fr)_minmax(5.25rem,1.2fr)_minmax(5.25rem,1.3fr)_1.5rem]'

const noTax = 'none'

interface LineEditorProps {
  lines: readonly EditorLine[]
  onChange: (lines: EditorLine[]) => void
  currency: string
  /** Units of the currency for one of the company's own, in which items are priced; nothing while none is known. */
  rate: number | null | undefined
  /** Decides over prices, taxes and accounts: what is sold earns, what is bought costs. */
  side: 'sales' | 'purchases'
  /** Whose document it is: what is bought or sold abroad, under reverse charge or exempt begins without tax. */
  contactId: string | null
  /** Lets each line choose its account; otherwise the item's or the company's is used. */
  showAccounts?: boolean
}

/**
 * The lines of a document, typed without the mouse: an item's first letters, Tab, the quantity, Tab. Below
 * the last line there is always an empty one.
 */
export function LineEditor(props: LineEditorProps) {
  const { companyId } = useCompanyContext()
  const rates = taxRateRecords.useList(companyId).query
  const contacts = contactRecords.useList(companyId).query
  return (
    // Typed before its tax is known, a line would go out without any.
    <QueryView
      query={(rates.data ? contacts : rates) as QueryState<unknown>}
      loading={<Skeleton className="h-40 rounded-lg" />}
      failure="Taxes and contacts could not be loaded."
    >
      {() => <Lines {...props} />}
    </QueryView>
  )
}

function Lines({
  lines,
  onChange,
  currency,
  rate,
  side,
  contactId,
  showAccounts = false,
}: LineEditorProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const items = itemRecords.useList(companyId).rows
  const taxRates = taxRateRecords.useList(companyId).rows
  const accounts = accountRecords.useList(showAccounts ? companyId : null).rows
  const digits = bookedDigits(currency)
  const columns = showAccounts ? withAccount : plain
  const ownRates = taxRates.filter(
    ({ is_active, direction }) => is_active && (direction === 'both' || direction === side),
  )
  const percent = readFinanceSettings(useActiveCompany()?.settings, 'invoicing').default_tax_rate
  const treatment = contactRecords
    .useList(companyId)
    .rows.find(({ id }) => id === contactId)?.tax_treatment
  const isUntaxed = ['overseas', 'reverse_charge', 'exempt'].includes(treatment ?? '')
  const usual = isUntaxed
    ? null
    : ((
        (side === 'sales' && percent > 0 && ownRates.find(({ rate }) => rate === percent)) ||
        ownRates.find(({ is_default }) => is_default)
      )?.id ?? null)

  const suggestions = useMemo(
    () =>
      items
        .filter(({ is_active }) => is_active)
        .map((item) => ({
          id: item.id,
          text: item.name,
          code: item.sku,
          icon: <Package aria-hidden className="size-4 text-muted-foreground" />,
          detail: formats.price(side === 'sales' ? item.unit_price : item.cost_price),
        })),
    [items, side, formats],
  )
  const taxOf = ({ tax_rate_id }: EditorLine) => (tax_rate_id === undefined ? usual : tax_rate_id)
  const change = (key: string, changes: Partial<EditorLine>) =>
    onChange(
      withEmptyLine(
        lines.map((line) =>
          line.key === key ? { ...line, tax_rate_id: taxOf(line), ...changes } : line,
        ),
      ),
    )
  const pickItem = (key: string, id: string) => {
    const item = items.find((each) => each.id === id)
    if (!item) return
    const isSale = side === 'sales'
    const price = isSale ? item.unit_price : item.cost_price
    change(key, {
      item_id: id,
      description: item.name,
      listed: price,
      unit_price: priceAt(price, rate, digits),
      tax_rate_id: isUntaxed
        ? null
        : ((isSale ? item.tax_rate_id : item.purchase_tax_rate_id) ?? usual),
      account_id: isSale ? item.income_account_id : item.expense_account_id,
    })
  }
  // A rate that is typed or found later prices what was chosen before it.
  const priced = useRef({ rate, digits })
  useEffect(() => {
    if (priced.current.rate === rate && priced.current.digits === digits) return
    priced.current = { rate, digits }
    if (!lines.some(({ listed }) => listed !== undefined)) return
    onChange(
      lines.map((line) =>
        line.listed === undefined
          ? line
          : { ...line, unit_price: priceAt(line.listed, rate, digits) },
      ),
    )
  }, [rate, digits, lines, onChange])
  const taxOptions = [
    { value: noTax, label: 'No tax' },
    ...taxRates
      .filter((rate) => ownRates.includes(rate) || lines.some((l) => l.tax_rate_id === rate.id))
      .map(({ id, name }) => ({ value: id, label: name })),
  ]

  return (
    <div className="@container flex min-h-40 flex-col overflow-hidden rounded-lg border bg-card">
      <div className="min-h-0 overflow-auto">
        <div>
          <div
            className={cn(
              grid,
              columns,
              'sticky top-0 z-10 min-h-9 border-b @max-xl:gap-y-0 @max-xl:py-1.5 bg-card text-muted-foreground text-xs [&>span]:truncate [&>span]:px-2.5 [&>.text-right]:pl-0',
            )}
          >
            <span className={ownRow}>Item or description</span>
            {showAccounts && <span className="@max-xl:hidden">Account</span>}
            <span className="text-right">Quantity</span>
            <span className="text-right">Price</span>
            <span className="text-right">Disc. %</span>
            <span>Tax</span>
            <span className="text-right @max-xl:hidden">Amount</span>
          </div>
          {lines.map((line, index) => {
            const number = index + 1
            const figure = (
              key: 'quantity' | 'unit_price' | 'discount_percent',
              label: string,
              step = '0.0001',
            ) => (
              <NumericInput
                aria-label={`${label} of line ${number}`}
                value={line[key]}
                step={step}
                className="[&_input]:text-right"
                onChange={(text) =>
                  change(line.key, {
                    [key]: text,
                    ...(key === 'unit_price' && { listed: undefined }),
                    // A percentage takes the place of a fixed discount.
                    ...(key === 'discount_percent' && { discount_amount: 0 }),
                  })
                }
              />
            )
            const { amount } = priceEditorLine(line, taxRates, digits, formats.rounding)
            return (
              <div
                key={line.key}
                data-line
                className={cn(
                  grid,
                  columns,
                  'min-h-11 border-t first-of-type:border-t-0 @max-xl:py-2',
                )}
              >
                <SuggestInput
                  className={ownRow}
                  aria-label={`Item or description of line ${number}`}
                  value={line.description}
                  onValueChange={(description) => change(line.key, { description })}
                  onPick={(id) => pickItem(line.key, id)}
                  suggestions={suggestions}
                />
                {showAccounts && (
                  <AccountPicker
                    className={ownRow}
                    aria-label={`Account of line ${number}`}
                    accounts={accounts.filter(({ is_active }) => is_active)}
                    value={line.account_id}
                    onValueChange={(account_id) => change(line.key, { account_id })}
                  />
                )}
                {figure('quantity', 'Quantity')}
                {figure('unit_price', 'Price')}
                {figure('discount_percent', 'Discount in percent', '0.01')}
                <Select
                  aria-label={`Tax of line ${number}`}
                  options={taxOptions}
                  value={taxOf(line) ?? noTax}
                  onValueChange={(id) =>
                    change(line.key, { tax_rate_id: id === noTax ? null : id, tax_amount: 0 })
                  }
                />
                <span className="truncate px-2.5 text-right tabular-nums @max-xl:col-span-3">
                  {amount !== 0 && formats.money(amount, currency)}
                </span>
                {index < lines.length - 1 && (
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label={`Remove line ${number}`}
                    tabIndex={-1}
                    onClick={() => onChange(lines.filter(({ key }) => key !== line.key))}
                  />
                )}
              </div>
            )
          })}
        </div>
      </div>
      <DocumentTotals
        {...totalsOf(lines, taxRates, digits, formats.rounding)}
        currency={currency}
        className="border-t p-3 pr-13"
      />
    </div>
  )
}
