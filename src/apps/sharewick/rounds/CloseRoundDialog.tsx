import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { localToday } from '#lib/day.ts'
import { capTableAfterClosing } from '#lib/equity/afterClosing.ts'
import { weightedAverageBases } from '#lib/equity/antiDilution.ts'
import { withVersions } from '#lib/equity/roundApproval.ts'
import { leadOf, type RoundCloseRequest } from '#lib/equity/roundClose.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { sum, toNumber } from '#lib/number.ts'
import { AntiDilutionTable } from '../classes/AntiDilutionTable.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { TermField } from '../parts/TermField.tsx'
import { useFields } from '../parts/useFields.ts'
import { type CapTableAnswer, changeCapTable } from '../records/changeCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import { askAboutNewShares } from '../records/shareholders.ts'
import { ClosingEffect } from './ClosingEffect.tsx'
import { ConversionList } from './ConversionList.tsx'
import { closingForm, isAsSent, newClass, proposeClosing, requestOf } from './closingProposal.ts'
import type { ClosingRecords } from './closingRecords.ts'
import { useLastClosing } from './closings.ts'
import { InvestorList } from './InvestorList.tsx'
import { useClosingRecords } from './useClosingRecords.ts'

interface CloseRoundDialogProps {
  round: FundingRound
  onClose: () => void
  /** Told when the round is closed, or sent for approval. */
  onDone: (answer: CapTableAnswer) => void
}

/** Turns a round into shares: its new money, and the SAFEs and notes that convert with it. */
export function CloseRoundDialog(props: CloseRoundDialogProps) {
  const { round, onClose } = props
  const { companyId } = useEquity()
  const { last, query } = useLastClosing(companyId, round.id)
  const records = joinQueries([useClosingRecords(round), query])
  return (
    <Dialog
      open
      size="lg"
      onOpenChange={onClose}
      title={`Close ${round.name}`}
      description={
        isConvertibleRound(round.notes)
          ? 'Its SAFEs and notes stay outstanding until a priced round converts them.'
          : 'The new shares, the conversions and the final terms are written together.'
      }
    >
      <QueryView
        query={records}
        loading={<ListSkeleton showAvatar={false} className="px-5 pb-5" />}
        failure="The cap table could not be loaded."
      >
        {([closing]) => (
          <ClosingFields
            {...props}
            records={closing}
            last={last && withVersions(last, closing.capital.safes)}
          />
        )}
      </QueryView>
    </Dialog>
  )
}

interface ClosingFieldsProps extends CloseRoundDialogProps {
  records: ClosingRecords
  last: RoundCloseRequest | undefined
}

function ClosingFields({ round, records, last, onClose, onDone }: ClosingFieldsProps) {
  const { company, companyId } = useEquity()
  const { capital, before } = records
  const [form, set] = useFields(() => closingForm(round, before, last))
  const [isLastOld] = useState(() => last && !isAsSent(last, round, before.safes))
  const today = localToday()
  const proposal = proposeClosing(form, round, before, today)
  const { option_pool_authorized: optionPoolAuthorized } = company
  const request = requestOf(form, proposal, round)
  const after = capTableAfterClosing(request, {
    ...capital,
    ...records,
    optionPoolAuthorized,
    today,
  })
  const converting = proposal.lines.some((line) => line.converts)
  const needsApproval = form.needsApproval && converting
  const leadShares = toNumber(proposal.shares) - sum(proposal.otherShares)
  const issuesShares = converting || toNumber(proposal.shares) > 0

  const close = async () => {
    if (request.safe_decisions.some(({ shares }) => !(shares > 0))) {
      throw new Error('Enter the shares of every SAFE that converts, or leave it outstanding.')
    }
    if (leadShares < 0) {
      throw new Error('The other investors take more than the round sells. Check their amounts.')
    }
    const before = new Map(capital.shareClasses.map((row) => [row.id, row]))
    const added = after?.shareClasses.map(({ id, issued_shares: shares, authorized_shares }) => {
      const known = before.get(id)
      // An empty class is authorized for what the round sells, and nobody has to ask about it.
      const isAuthorized = toNumber(authorized_shares) > (known?.authorized_shares ?? 0)
      return {
        classId: isAuthorized ? null : id,
        shares: toNumber(shares) - (known?.issued_shares ?? 0),
      }
    })
    await askAboutNewShares(companyId, added ?? [])
    onDone(await changeCapTable(companyId, { type: 'round_close', request }))
    onClose()
  }

  return (
    <Form onSubmit={close}>
      <DialogBody className="gap-5">
        {last && (
          <Notice tone={isLastOld ? 'warning' : undefined}>
            {isLastOld
              ? 'Terms have changed since this round was sent for approval, so its figures were worked out anew.'
              : 'These are the figures that were entered last.'}
          </Notice>
        )}
        <div className="grid grid-cols-3 max-sm:grid-cols-2 gap-4">
          <Field label="Amount raised" name="raised">
            <MoneyInput
              autoFocus
              required
              value={form.raised}
              onChange={(raised) => set({ raised })}
            />
          </Field>
          {!isConvertibleRound(round.notes) && (
            <>
              <TermField term="price_per_share" label="Price per share" name="price">
                <MoneyInput perShare value={proposal.price} onChange={(price) => set({ price })} />
              </TermField>
              <Field label="New shares" name="shares">
                <NumericInput value={proposal.shares} onChange={(shares) => set({ shares })} />
              </Field>
            </>
          )}
          {issuesShares && (
            <>
              <Field
                label="Share class"
                name="classId"
                help="Shares at another price than that of the class get a series of their own."
              >
                <Select
                  options={[
                    { value: newClass, label: 'A new class' },
                    ...capital.shareClasses
                      .filter(
                        ({ class_type, archived_at }) =>
                          class_type !== 'option_pool' && !archived_at,
                      )
                      .map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                  value={form.classId}
                  onValueChange={(classId) => set({ classId })}
                />
              </Field>
              {form.classId === newClass && (
                <Field label="Name of the new class" name="className" className="col-span-2">
                  <Input
                    required
                    value={form.className}
                    onValueChange={(className) => set({ className })}
                  />
                </Field>
              )}
            </>
          )}
        </div>
        {proposal.problem && <Notice tone="warning">{proposal.problem}</Notice>}
        {toNumber(proposal.shares) > 0 && (
          <InvestorList
            lead={leadOf(round)}
            leadShares={leadShares}
            investors={form.investors}
            shares={proposal.otherShares}
            onChange={(investors) => set({ investors })}
          />
        )}
        {proposal.lines.length > 0 && (
          <ConversionList
            lines={proposal.lines}
            entered={form.safes}
            onChange={(safes) => set({ safes })}
          />
        )}
        {after && <ClosingEffect capital={capital} after={after} />}
        {toNumber(proposal.price) > 0 && toNumber(proposal.shares) > 0 && (
          <AntiDilutionTable
            shareClasses={before.shareClasses.filter((row) => row.issued_shares > 0)}
            newRoundPrice={toNumber(proposal.price)}
            newRoundShares={toNumber(proposal.shares)}
            {...weightedAverageBases(before.table)}
          />
        )}
        {converting && (
          <Checkbox
            label="Ask for approval first"
            description="A workspace admin approves each conversion. The round then closes with these figures."
            checked={form.needsApproval}
            onCheckedChange={(checked) => set({ needsApproval: checked })}
          />
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button type="submit">{needsApproval ? 'Send for approval' : 'Close round'}</Button>
      </DialogFooter>
    </Form>
  )
}
