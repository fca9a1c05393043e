/*
 * Lets someone edit one commitment in the common register dialog, although there is no commitment
 * record to save: all of it belongs to the investor. A register is built just for this dialog, and
 * its save step translates the changed fields into an update of that investor. Amounts go to the
 * investor's own fields and the rest under `details`, from where `commitmentsOf` reads them again.
 */
import { FileSignature } from 'lucide-react'
import { useMemo } from 'react'
import { formRecords } from '#core/registers/formRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import type { Register } from '#core/registers/register.ts'
import { partName } from '#lib/jsonParts.ts'
import { enteredWires } from '../../investors/investorFields.ts'
import { withStage } from '../../investors/recordedMoney.ts'
import { itemsField, linesField } from '../../parts/listFields.tsx'
import { choicesOf } from '../../parts/looks.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { COMMITMENT_STATUSES, CONDITION_STATUSES, type InvestorCommitment } from './commitments.ts'

/**
 * Drops `wired` and `partial_wire`, as both contain 'wire'. These two follow from the amounts in
 * `statusOf`, so choosing them by hand would have no effect once money has come.
 */
const papers = choicesOf(COMMITMENT_STATUSES).filter(({ value }) => !value.includes('wire'))
/**
 * The only keys that are fields of the investor itself. An amount left out here would be saved
 * under `details`, where the ledger doesn't look for it.
 */
const amounts = ['typedCommitment', 'typedWires']

/**
 * Renames the keys and leaves the values alone: `typedCommitment` stays as it is, while
 * `legalEntity` becomes the part of that name within `details`.
 */
const fieldsOf = (values: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(values).map(([key, value]) => [
      amounts.includes(key) ? key : partName('details', key),
      value,
    ]),
  )

interface CommitmentDialogProps {
  commitment: InvestorCommitment
  onClose: () => void
}

/** All that is agreed with one investor. The amounts are those of the investor. */
export function CommitmentDialog({ commitment, onClose }: CommitmentDialogProps) {
  const { updateInvestor, activeRound } = useFundraiseState()
  const { currency } = activeRound
  // The changed and the seen values both go through `fieldsOf`, so that they can be compared under
  // the same names. The register is kept between renders until the investor, the currency or the
  // update function changes.
  const register = useMemo(
    (): Register<InvestorCommitment> => ({
      id: 'commitment',
      noun: 'commitment',
      icon: FileSignature,
      hint: '',
      records: formRecords<InvestorCommitment>(
        () => {},
        (id, changed, seen) =>
          updateInvestor(
            { id, ...withStage(commitment.investor, fieldsOf(changed)) },
            fieldsOf(seen),
          ),
      ),
      fields: [
        { key: 'typedCommitment', label: 'Committed', kind: 'money', currency },
        ...enteredWires(currency, commitment.investor),
        { key: 'legalEntity', label: 'Legal entity that invests', isWide: true },
        { key: 'commitmentStatus', label: 'Paper', kind: 'choice', choices: papers },
        { key: 'commitDate', label: 'Committed on', kind: 'day' },
        { key: 'expectedWireDate', label: 'Wire expected', kind: 'day' },
        { key: 'wireDate', label: 'Wire received', kind: 'day' },
        { key: 'wireRef', label: 'Bank reference' },
        { key: 'shareClass', label: 'Share class' },
        { key: 'pricePerShare', label: 'Price per share', kind: 'decimal' },
        { key: 'wireInitiated', label: 'Their bank has been told to send it', kind: 'flag' },
        { key: 'proRataRight', label: 'Pro-rata right', kind: 'flag' },
        { key: 'boardSeat', label: 'Board seat', kind: 'flag' },
        { key: 'informationRights', label: 'Information rights', kind: 'flag' },
        linesField({ key: 'sideLetterTerms', label: 'Side letter' }),
        itemsField(
          'Condition',
          [
            { key: 'name', label: 'Condition' },
            { key: 'status', label: 'Status', choices: choicesOf(CONDITION_STATUSES).toReversed() },
          ],
          { key: 'conditions', label: 'Conditions before the money comes' },
        ),
        { key: 'commitmentNotes', label: 'Notes', kind: 'long' },
      ],
    }),
    [updateInvestor, currency, commitment.investor],
  )
  // The commitment's id is the investor's id, which is why the id handed to the save step can be
  // passed on to `updateInvestor` unchanged.
  return <RegisterDialog register={register} scopeId="" entry={commitment} onClose={onClose} />
}
