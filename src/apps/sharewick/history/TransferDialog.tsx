import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { withoutEmptied } from '#lib/equity/holders.ts'
import type { ShareTransfer } from '#lib/equity/transferShares.ts'
import { costOf } from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { useFields } from '../parts/useFields.ts'
import { useNames } from '../parts/useNames.ts'
import { changeCapTable } from '../records/changeCapTable.ts'
import { type Shareholder, useShareholders } from '../records/shareholders.ts'

interface TransferForm {
  mode: ShareTransfer['mode']
  sellerId: string | null
  buyerId: string | null
  shares: string
  price: string
  date: Day | null
  description: string
}

interface TransferDialogProps {
  /** Whose shares are sold, when that is known already. */
  sellerId?: string
  onClose: () => void
}

/** Records shares that a holder sold to another one, or back to the company. */
export function TransferDialog({ sellerId, onClose }: TransferDialogProps) {
  const { companyId, format } = useEquity()
  const { shareholders } = useShareholders(companyId)
  const { nameOf } = useNames()
  const [entryId] = useState(() => crypto.randomUUID())
  const [form, set] = useFields<TransferForm>({
    mode: 'transfer',
    sellerId: sellerId ?? null,
    buyerId: null,
    shares: '',
    price: '',
    date: localToday(),
    description: '',
  })
  const living = withoutEmptied(shareholders.filter((holder) => !holder.archived_at))
  const seller = living.find(({ id }) => id === form.sellerId)
  const buyer = living.find(({ id }) => id === form.buyerId)
  const isSale = form.mode === 'transfer'
  const shares = toNumber(form.shares)
  const total = costOf(shares, toNumber(form.price))

  const holdingOf = (holder: Shareholder) =>
    [nameOf(holder.share_class_id), format.formatNumber(holder.shares)].filter(Boolean).join(', ')
  const optionOf = (holder: Shareholder) => ({
    value: holder.id,
    text: holder.name,
    keywords: holder.email ?? '',
    row: (
      <>
        <span className="min-w-0 flex-1 truncate">{holder.name}</span>
        <span className="text-muted-foreground tabular-nums">{holdingOf(holder)}</span>
      </>
    ),
  })

  const recordSecondaryTransfer = async () => {
    if (!seller) return { sellerId: 'Who sells?' }
    if (isSale && !buyer) return { buyerId: 'Who buys?' }
    if (!(shares > 0) || shares > seller.shares) {
      return { shares: `${seller.name} holds ${format.formatNumber(seller.shares)} shares.` }
    }
    const change = {
      type: 'transfer',
      mode: form.mode,
      sellerId: seller.id,
      buyerId: isSale ? form.buyerId : null,
      shares,
      pricePerShare: toNumber(form.price),
      description: form.description,
      date: form.date === localToday() ? null : form.date,
    } as const
    const verb = isSale ? 'Transferred' : 'Repurchased'
    const done = `${verb} ${format.formatNumber(shares)} shares`
    await changeCapTable(companyId, change, done, entryId)
  }

  return (
    <FormDialog
      title="Record a transfer"
      submitLabel={isSale ? 'Transfer shares' : 'Buy back shares'}
      onSubmit={recordSecondaryTransfer}
      onClose={onClose}
    >
      <SegmentedControl
        label="Kind of transfer"
        className="col-span-2"
        options={[
          { value: 'transfer', label: 'Sale to another holder' },
          { value: 'repurchase', label: 'Company buys back' },
        ]}
        value={form.mode}
        onValueChange={(mode) => set({ mode })}
      />
      <Field
        label="Seller"
        name="sellerId"
        help={seller && holdingOf(seller)}
        className={isSale ? undefined : 'col-span-2'}
      >
        <Combobox
          options={living.filter((holder) => holder.shares > 0).map(optionOf)}
          value={form.sellerId}
          onValueChange={(id) => set({ sellerId: id })}
          searchPlaceholder="Search holders"
        />
      </Field>
      {isSale && (
        <Field label="Buyer" name="buyerId">
          <Combobox
            options={living.filter(({ id }) => id !== form.sellerId).map(optionOf)}
            value={form.buyerId}
            onValueChange={(buyerId) => set({ buyerId })}
            searchPlaceholder="Search holders"
          />
        </Field>
      )}
      <Field
        label="Shares"
        name="shares"
        help={
          seller &&
          `${seller.name} keeps ${format.formatNumber(Math.max(0, seller.shares - shares))}.`
        }
      >
        <NumericInput value={form.shares} onChange={(text) => set({ shares: text })} />
      </Field>
      <Field
        label="Price per share"
        name="price"
        help={total > 0 && `Total ${format.formatCurrency(total)}`}
      >
        <MoneyInput perShare value={form.price} onChange={(price) => set({ price })} />
      </Field>
      <Field label="Date" name="date">
        <DatePicker
          required
          max={localToday()}
          value={form.date}
          onValueChange={(date) => set({ date })}
        />
      </Field>
      <Field label="Description" name="description" optional>
        <Input value={form.description} onValueChange={(description) => set({ description })} />
      </Field>
    </FormDialog>
  )
}
