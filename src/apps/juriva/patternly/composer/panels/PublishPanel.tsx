/*
 * Lets workspace admins set a template's price, submit it to the curators, follow earlier requests
 * and take it off the marketplace. Others get a notice instead. Submitting and pricing are
 * separate forms: the first sends the saved text with notes, the second stores an amount and a
 * currency, and appears only once the stored price has been loaded. The price form goes on to
 * check whether payments are set up and the account can be paid.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { readFinite } from '#lib/templates/formatValue.ts'
import { ListingFigures } from '../../market/ListingFigures.tsx'
import { Price } from '../../market/Price.tsx'
import { usePatternly } from '../../parts/usePatternly.ts'
import {
  fromMinor,
  publishRequests,
  savePrice,
  submitTemplate,
  templatePricing,
  withdrawListing,
  withdrawRequest,
} from '../../records/market.ts'
import { connectAccount } from '../../records/money.ts'
import type { PanelProps } from '../ComposerPanel.tsx'

/**
 * Label and tone for each status of a request. The lookups use ?. because any string is allowed as
 * a key: a status that isn't listed gives a badge without words and not a crash.
 */
const states: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'With the curators', tone: 'warning' },
  approved: { label: 'Published', tone: 'success' },
  rejected: { label: 'Not published', tone: 'destructive' },
  withdrawn: { label: 'Withdrawn', tone: 'neutral' },
}

/** Offers the template to other workspaces. */
export function PublishPanel({ template, text }: PanelProps) {
  const { isAdmin } = usePatternly()
  const { shortMoment } = useNotation()
  // The requests listed at the bottom. Each shows when it was reviewed or, until then, when it was
  // created, and only a pending one can be taken back.
  const { rows: requests } = publishRequests.useList(template.id)
  // isSuccess holds the price form back until the answer is in, because that form copies the price
  // into its state when it mounts. A template with no stored price then starts at 0 and USD.
  const { data: price, isSuccess } = useQuery(templatePricing(template.id))
  const [notes, setNotes] = useState('')
  // This return must stay below the hooks, since React needs them to run in the same order on each
  // render, even if isAdmin changes.
  if (!isAdmin) {
    return <Notice>Admins of the workspace decide what is published, and for how much.</Notice>
  }
  return (
    <>
      {template.is_published && (
        <Notice
          tone="success"
          title="In the marketplace"
          actions={
            <Button
              size="sm"
              variant="outline"
              onClick={async () => {
                // Waits for the answer in the dialog. Declining leaves the listing as it is.
                const isSure = await confirm({
                  title: 'Take it off the marketplace?',
                  description: 'Whoever has it keeps it.',
                  confirmLabel: 'Take off',
                })
                if (isSure) await withdrawListing(template.id)
              }}
            >
              Take off
            </Button>
          }
        >
          Others see the version that was approved. Submit it anew to show them a later one.
        </Notice>
      )}
      {template.is_published && <ListingFigures templateId={template.id} />}
      {isSuccess && (
        <PriceForm
          key={`${price?.price_minor} ${price?.currency}`}
          templateId={template.id}
          workspaceId={template.workspace_id ?? ''}
          minor={price?.price_minor ?? 0}
          currency={price?.currency ?? 'USD'}
        />
      )}
      <Form
        className="flex flex-col gap-3 border-t pt-3"
        onSubmit={async () => {
          // Unsaved edits are stored first, and awaited, so that the submission doesn't run ahead
          // of them. If saving throws, nothing is submitted.
          if (text.isDirty) await text.save()
          await submitTemplate(template.id, notes)
          // Cleared only after the submission has gone through, so a failed one leaves the notes
          // in place for another try.
          setNotes('')
        }}
      >
        <Field
          label="For the curators"
          optional
          help="Somebody from another workspace reads the template and lets it in. Yours can use it without that."
        >
          <Textarea
            dir="auto"
            rows={3}
            maxLength={5000}
            value={notes}
            placeholder="Who wrote it, and for whom it is."
            onChange={({ target }) => setNotes(target.value)}
          />
        </Field>
        <Button type="submit" size="sm" className="self-start">
          Submit for publishing
        </Button>
      </Form>
      <ol className="flex flex-col divide-y border-t">
        {requests.map((request) => (
          <li key={request.id} className="flex flex-col gap-1 py-2">
            <p className="flex items-center justify-between gap-2">
              <StatusBadge tone={states[request.status]?.tone}>
                {states[request.status]?.label}
              </StatusBadge>
              <span className="text-muted-foreground text-xs">
                {shortMoment(request.reviewed_at ?? request.created_at)}
              </span>
            </p>
            <p className="text-muted-foreground text-xs">
              <Price minor={request.proposed_price_minor} currency={request.currency} />
            </p>
            {request.status === 'pending' && (
              <Button
                size="sm"
                variant="outline"
                className="self-start"
                onClick={() => void withdrawRequest(template.id)}
              >
                Take back
              </Button>
            )}
            {request.reviewer_notes && (
              <p className="whitespace-pre-line text-xs">{request.reviewer_notes}</p>
            )}
          </li>
        ))}
      </ol>
    </>
  )
}

interface PriceFormProps {
  templateId: string
  workspaceId: string
  /**
   * The price in minor units, where 0 stands for a free template.
   */
  minor: number
  currency: string
}

/**
 * Edits the price, or explains why none can be set. The parent's key is made of the stored price
 * and currency, so a change in either mounts the form anew and the fields start from the new
 * values. Without that key they would keep the old ones, as useState reads its initial value only
 * once.
 */
function PriceForm({ templateId, workspaceId, minor, currency: stored }: PriceFormProps) {
  const { data } = useQuery(connectAccount(workspaceId))
  // Kept as text while it is typed. A price of 0 starts as an empty field, in line with the help
  // text that empty means free.
  const [amount, setAmount] = useState(minor ? String(fromMinor(minor)) : '')
  const [currency, setCurrency] = useState(stored)
  // Comes before the check of the account: with no payment service at all, advice to connect an
  // account would lead nowhere.
  if (data && !data.isSetUp) {
    return (
      <Notice title="Templates are free here">
        No payment service is set up. Whoever runs this backend can add one.
      </Notice>
    )
  }
  // The fallback to {} lets this line run before the data has arrived; account is then undefined.
  const { account } = data ?? {}
  // Both abilities are needed, to charge buyers and to pay out. An account that has only one of
  // them is treated like none.
  if (!account?.charges_enabled || !account.payouts_enabled) {
    return (
      <Notice title="Free for now">
        To set a price, connect the account that is to be paid: under Insights, Earnings.
      </Notice>
    )
  }
  // Saving multiplies the amount by 100 and rounds, because decimals aren't exact: 19.99 * 100
  // gives 1998.9999999999998, which Math.round makes 1999. Where readFinite gives no number, 0 is
  // saved. The chosen currency is added to the account's own so that the select can show it even
  // if the account doesn't list it, and the Set keeps it from appearing twice: EUR and GBP with
  // USD chosen give three options, with EUR chosen two.
  return (
    <Form
      className="flex flex-col gap-3"
      onSubmit={() => savePrice(templateId, Math.round((readFinite(amount) ?? 0) * 100), currency)}
    >
      <div className="grid grid-cols-[1fr_6rem] gap-2">
        <Field label="Price" help="Empty for a free template. 70% of each sale is yours.">
          <NumericInput
            value={amount}
            currency={currency}
            onChange={(value) => setAmount(String(value))}
          />
        </Field>
        <Field label="In">
          <Select
            options={[...new Set([...account.currencies, currency])].map((value) => ({
              value,
              label: value,
            }))}
            value={currency}
            onValueChange={setCurrency}
          />
        </Field>
      </div>
      <Button type="submit" size="sm" variant="outline" className="self-start">
        Save price
      </Button>
    </Form>
  )
}
