import { useQuery } from '@tanstack/react-query'
import type { Editor } from '@tiptap/core'
import { Plus, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { usualTermsOf } from '#apps/fiscora/public.ts'
import { ownLine } from '#core/richText/ownLine.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import { clamp, numberText, toNumber } from '#lib/number.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import type { PricingItem } from '../../frame/pricingItem.ts'
import { buildPricingTableHtml } from './pricingTable.ts'
import { counts, lineCents, priceDigits, pricingTotals, writeCents } from './pricingTotals.ts'
import { readPricingTable } from './readPricingTable.ts'

const newItem: PricingItem = {
  name: '',
  description: '',
  quantity: 1,
  unitPrice: 0,
  discount: 0,
  isOptional: false,
  selected: false,
}

/** The table that the cursor stands in. */
function tableAt({ state }: Editor) {
  const { $from } = state.selection
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (node.type.name !== 'table') continue
    const from = $from.before(depth)
    return { from, to: from + node.nodeSize, node: node.toJSON() as RichNode }
  }
  return undefined
}

/** Items, quantities and prices; the sums follow. Opened on a price table, it changes that one. */
export default function PricingEditor({ open, onClose }: OverlayProps) {
  const { editor, isEditable } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const { pricingItems: items, pricingCurrency: currency, pricingTaxRate: taxRate } = ui
  const { setPricingItems, setPricingCurrency, setPricingTaxRate } = ui
  const [place, setPlace] = useState<{ from: number; to: number }>()
  const rows = useRef<HTMLDivElement>(null)

  // Only when it opens: what is typed in it from then on counts.
  const { data: terms } = useQuery(usualTermsOf(useWorkspace().currentWorkspace?.id))
  const latest = useRef({ editor, currency, terms, isNew: items.length === 0 })
  latest.current = { editor, currency, terms, isNew: items.length === 0 }
  useEffect(() => {
    if (!open) return
    const table = latest.current.editor && tableAt(latest.current.editor)
    const known = table && readPricingTable(table.node, latest.current.currency)
    setPlace(known && table)
    if (known) {
      setPricingItems(known.items)
      setPricingCurrency(known.currency)
      setPricingTaxRate(known.taxRate)
    } else if (latest.current.isNew) {
      // As the books have it.
      const { currency: usual, taxRate: usualTax } = latest.current.terms ?? {}
      if (usual) setPricingCurrency(usual)
      if (usualTax) setPricingTaxRate(usualTax)
      setPricingItems([newItem])
    }
  }, [open, setPricingItems, setPricingCurrency, setPricingTaxRate])

  const change = (at: number, values: Partial<PricingItem>) =>
    setPricingItems((held) => held.map((item, i) => (i === at ? { ...item, ...values } : item)))
  const insert = () => {
    if (!editor) return
    const html = buildPricingTableHtml(items, currency, taxRate)
    // The check of what a text can hold takes the browser's own <tbody> for something unknown.
    const options = { errorOnInvalidContent: false }
    const writing = editor.chain().focus()
    if (!place) writing.command(ownLine)
    writing
      .command(({ tr, commands }) => {
        const { from, to } = place ?? tr.selection
        return commands.insertContentAt({ from, to }, html, options)
      })
      .run()
    onClose()
  }
  const symbol = currencySymbolFor(currency)
  const digits = priceDigits(currency)
  const { subtotal, tax, total } = pricingTotals(items, taxRate, digits)
  const money = (cents: bigint) => writeCents(cents, symbol, digits)

  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      size="xl"
      title="Pricing Table"
      description="The sums follow the items. Put the cursor into the table to change it later."
    >
      {/* A number that can't be read would count as none, so nothing is inserted until it can. */}
      <Form onSubmit={insert}>
        <DialogBody>
          <div className="flex flex-wrap gap-4">
            <Field label="Currency" className="w-56">
              <CurrencyPicker value={currency} onChange={setPricingCurrency} />
            </Field>
            <Field label="Tax rate" className="w-32">
              <NumericInput
                step="any"
                suffix="%"
                value={numberText(taxRate)}
                onChange={(text) => setPricingTaxRate(clamp(toNumber(text), 0, 100))}
              />
            </Field>
          </div>
          <div ref={rows} className="flex flex-col">
            <div
              aria-hidden
              className="grid grid-cols-[1fr_5rem_8rem_5.5rem_8rem_2rem] gap-2 border-b pb-1.5 text-muted-foreground text-xs"
            >
              <span>Item</span>
              <span>Qty</span>
              <span>Unit price</span>
              <span>Discount</span>
              <span className="text-right">Total</span>
            </div>
            {items.map((item, i) => (
              <fieldset
                // biome-ignore lint/suspicious/noArrayIndexKey: items have no names that last.
                key={i}
                aria-label={`Item ${i + 1}`}
                className="grid grid-cols-[1fr_5rem_8rem_5.5rem_8rem_2rem] items-start gap-2 border-b py-2"
              >
                <div className="flex flex-col gap-1.5">
                  <Input
                    aria-label="Name"
                    placeholder="What is offered"
                    value={item.name}
                    onValueChange={(name) => change(i, { name })}
                  />
                  <Input
                    aria-label="Description"
                    placeholder="Description (optional)"
                    value={item.description}
                    onValueChange={(description) => change(i, { description })}
                  />
                  <div className="flex gap-4">
                    <Checkbox
                      label="Optional"
                      checked={item.isOptional}
                      onCheckedChange={(isOptional) => change(i, { isOptional })}
                    />
                    {item.isOptional && (
                      <Checkbox
                        label="Included in the total"
                        checked={item.selected}
                        onCheckedChange={(selected) => change(i, { selected })}
                      />
                    )}
                  </div>
                </div>
                <NumericInput
                  aria-label="Quantity"
                  step="any"
                  value={numberText(item.quantity)}
                  onChange={(text) => change(i, { quantity: toNumber(text) })}
                />
                <NumericInput
                  aria-label="Unit price"
                  step="any"
                  allowNegative
                  prefix={symbol}
                  value={numberText(item.unitPrice)}
                  onChange={(text) => change(i, { unitPrice: toNumber(text) })}
                />
                <NumericInput
                  aria-label="Discount"
                  step="any"
                  suffix="%"
                  value={numberText(item.discount)}
                  onChange={(text) => change(i, { discount: clamp(toNumber(text), 0, 100) })}
                />
                <output
                  className={`pt-1.5 text-right tabular-nums ${counts(item) ? 'font-medium' : 'text-muted-foreground'}`}
                >
                  {money(lineCents(item, digits))}
                </output>
                <IconButton
                  icon={Trash2}
                  label="Remove item"
                  disabled={items.length === 1}
                  onClick={() => setPricingItems(items.filter((_, at) => at !== i))}
                />
              </fieldset>
            ))}
          </div>
          <div className="flex items-start justify-between gap-6">
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                setPricingItems([...items, newItem])
                requestAnimationFrame(() =>
                  rows.current?.querySelector<HTMLElement>('fieldset:last-of-type input')?.focus(),
                )
              }}
            >
              <Plus aria-hidden /> Add item
            </Button>
            <dl className="grid grid-cols-[auto_9rem] gap-x-6 gap-y-1 pr-10 text-right tabular-nums">
              <dt className="text-muted-foreground">Subtotal</dt>
              <dd>{money(subtotal)}</dd>
              {taxRate > 0 && (
                <>
                  <dt className="text-muted-foreground">Tax ({taxRate}%)</dt>
                  <dd>{money(tax)}</dd>
                </>
              )}
              <dt className="font-semibold">Grand Total</dt>
              <dd className="font-semibold">{money(total)}</dd>
            </dl>
          </div>
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit" disabled={!editor || !isEditable || items.length === 0}>
            {place ? 'Update Table' : 'Insert Table'}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
