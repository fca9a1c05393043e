/*
 * Fits a single investor into the general register dialog. It builds a register on each render,
 * with fields made for the currency and the colleagues, and with records that pass adding and
 * changing on to the fundraise state.
 */
import { UserRound } from 'lucide-react'
import { formRecords } from '#core/registers/formRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import type { Register } from '#core/registers/register.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import type { NewInvestor } from '../records/actions.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { investorFields } from './investorFields.ts'
import { withStage } from './recordedMoney.ts'

interface InvestorDialogProps {
  /** The one to change; a new one without it. */
  investor?: FundraiseInvestor
  /** Where a new one begins. */
  stage?: string
  onClose: () => void
}

export function InvestorDialog({ investor, stage, onClose }: InvestorDialogProps) {
  const { activeRound, isSample, addInvestor, updateInvestor } = useFundraiseState()
  const colleagues = useColleagues()
  // The sample round offers no colleagues to choose from.
  const people = isSample
    ? []
    : colleagues.map(({ userId, name }) => ({ value: userId, label: name }))
  const fields = investorFields(activeRound.currency, people, investor)
  // When an investor is edited, the changed fields pass through withStage before they are stored,
  // so a change to the stage can bring others with it. A given stage replaces only the initial
  // value of the stage field and leaves the other fields as they are.
  const register: Register<FundraiseInvestor> = {
    id: 'investor',
    noun: 'investor',
    icon: UserRound,
    hint: '',
    records: formRecords(
      (values) => addInvestor(values as unknown as NewInvestor),
      (id, changed, seen) =>
        updateInvestor({ id, ...(investor ? withStage(investor, changed) : changed) }, seen),
    ),
    fields: stage
      ? fields.map((field) => (field.key === 'stage' ? { ...field, initial: stage } : field))
      : fields,
  }
  return <RegisterDialog register={register} scopeId="round" entry={investor} onClose={onClose} />
}
