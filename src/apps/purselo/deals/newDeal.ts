import type { FundCompany, FundDeal, FundStage } from '../records/records.ts'

/** What was typed and chosen; amounts in dollars, as plain numbers or empty. */
export interface DealForm {
  title: string
  companyId: string
  roundType: string
  sector: string
  checkSize: string
  valuation: string
  leadInvestor: boolean
}

interface Around {
  companies: readonly FundCompany[]
  stages: readonly FundStage[]
  /** Where the deal begins; in the first stage without it. */
  defaultStageId?: string
}

/** A new deal, complete, however little was typed. */
export function newDeal(
  form: DealForm,
  { companies, stages, defaultStageId }: Around,
  now = new Date(),
): FundDeal {
  const stageId = defaultStageId ?? stages[0]?.id ?? 'sourced'
  const company = companies.find(({ id }) => id === form.companyId)
  return {
    id: crypto.randomUUID(),
    title: form.title || `${company?.name ?? 'New'} ${form.roundType}`,
    companyId: form.companyId,
    companyName: company?.name ?? 'Unknown',
    roundType: form.roundType,
    checkSize: Number(form.checkSize) || 0,
    valuation: form.valuation === '' ? undefined : Number(form.valuation),
    leadInvestor: form.leadInvestor,
    stageId,
    probability: stages.find(({ id }) => id === stageId)?.defaultProbability || 5,
    thesisTags: [],
    icStatus: 'pending',
    outcome: 'active',
    createdAt: now.toISOString(),
    sector: form.sector,
    daysInStage: 0,
  }
}
