import { z } from 'zod'
import { dayOf } from '#lib/day.ts'
import type { Planned } from '#lib/equity/capTablePlan.ts'
import type {
  EquityTransaction,
  FundingRound,
  OptionGrant,
  SafeInstrument,
  ShareClass,
  Shareholder,
  Stored,
  Warrant,
} from '#lib/equity/records.ts'
import { planReversal } from '#lib/equity/reverseTransaction.ts'
import { planRoundClose } from '#lib/equity/roundClose.ts'
import { planTransfer } from '#lib/equity/transferShares.ts'
import { planWarrantExercise } from '#lib/equity/warrants.ts'
import { requireCompany } from '../_shared/access.ts'
import { caller } from '../_shared/caller.ts'
import type { Client } from '../_shared/clients.ts'
import type { FunctionHandler } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { readCompanyRows } from '../_shared/readCompanyRows.ts'
import { Refusal } from '../_shared/reply.ts'
import { writePlan } from '../_shared/writePlan.ts'

const id = z.uuid()
const day = z.iso.date()
const count = z.number().int().nonnegative()
const amount = z.number().nonnegative()

const transfer = z.object({
  type: z.literal('transfer'),
  mode: z.enum(['transfer', 'repurchase']),
  sellerId: id,
  buyerId: id.nullish(),
  shares: count,
  pricePerShare: amount,
  description: z.string().optional(),
  date: day.nullish(),
})
const reversal = z.object({
  type: z.literal('reversal'),
  transactionId: id,
  shares: count.optional(),
})
const warrantExercise = z.object({
  type: z.literal('warrant_exercise'),
  warrantId: id,
  shares: count,
  date: day.optional(),
})
const roundClose = z.object({
  type: z.literal('round_close'),
  request: z.object({
    round_id: id,
    needs_approval: z.boolean(),
    safe_decisions: z.array(
      z.object({
        safe_id: id,
        shares: count,
        price_per_share: amount,
        shareholder_name: z.string(),
        shareholder_email: z.string().nullable(),
      }),
    ),
    new_investor: z
      .object({
        name: z.string(),
        shares: count,
        price_per_share: amount,
        invested_amount: amount,
        type: z.literal('vc'),
        share_class_id: id.nullable(),
      })
      .nullable(),
    round_terms: z.object({
      raised_amount: amount,
      price_per_share: amount,
      shares_issued: count,
      post_money_valuation: amount,
    }),
    share_class_id: id.nullable(),
  }),
})
const body = z.object({
  companyId: id,
  change: z.discriminatedUnion('type', [transfer, reversal, warrantExercise, roundClose]),
})

export type CapTableChange = z.infer<typeof body>['change']

const newId = () => crypto.randomUUID()

/** Works a change out from the rows as the caller sees them. */
async function plan(change: CapTableChange, db: Client, companyId: string): Promise<Planned> {
  const rows = <Row>(name: string) => readCompanyRows<Row>(db, `sharewick_${name}`, companyId)
  const [shareholders, shareClasses] = await Promise.all([
    rows<Stored<Shareholder>>('shareholders'),
    rows<Stored<ShareClass>>('share_classes'),
  ])
  const holdings = { shareholders, shareClasses }
  const today = dayOf(new Date())
  switch (change.type) {
    case 'transfer':
      return planTransfer(change, holdings, { today, newId })
    case 'reversal': {
      const transactions = await rows<EquityTransaction>('transactions')
      const transaction = transactions.find(({ id }) => id === change.transactionId)
      if (!transaction) return { problem: 'This transaction is no longer on record.' }
      const [safes, warrants] = await Promise.all([
        rows<Stored<SafeInstrument>>('safes'),
        rows<Stored<Warrant>>('warrants'),
      ])
      return planReversal(
        transaction,
        { ...holdings, transactions, safes, warrants },
        { newId, shares: change.shares },
      )
    }
    case 'warrant_exercise': {
      const warrant = (await rows<Stored<Warrant>>('warrants')).find(
        ({ id }) => id === change.warrantId,
      )
      if (!warrant) return { problem: 'This warrant is no longer on record.' }
      return planWarrantExercise(warrant, holdings, {
        shares: change.shares,
        today: change.date ?? today,
        newId,
      })
    }
    case 'round_close': {
      const [rounds, safes, grants, warrants] = await Promise.all([
        rows<Stored<FundingRound>>('funding_rounds'),
        rows<Stored<SafeInstrument>>('safes'),
        rows<OptionGrant>('option_grants'),
        rows<Warrant>('warrants'),
      ])
      const { data: company } = await db
        .from('sharewick_companies')
        .select('option_pool_authorized')
        .eq('id', companyId)
        .single()
      const optionPoolAuthorized = company?.option_pool_authorized
      return planRoundClose(
        change.request,
        { ...holdings, rounds, safes, grants, warrants, optionPoolAuthorized },
        newId,
      )
    }
  }
}

/** The one way to move shares: a sale, a buy-back, a reversal, an exercised warrant, a closed round. */
const changeCapTable: FunctionHandler = async (request, host) => {
  const person = await caller(request, host)
  const { companyId, change } = await readBody(request, body)
  await requireCompany(person, companyId, 'ownership', true)
  const planned = await plan(change, person.db, companyId)
  if (!planned.plan) throw new Refusal(422, 'not_possible', planned.problem)
  await writePlan(host, person, companyId, planned.plan)
  return Response.json({ transactions: planned.plan.transactions.length })
}
export default changeCapTable
