import { z } from 'zod'
import { localToday } from '#lib/day.ts'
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
import {
  type ClosingPlan,
  type ClosingRecords,
  type ConversionRequest,
  planClosing,
  planConversionDecision,
  type RoundClosing,
} from '#lib/equity/roundApproval.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import type { Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { companyRows } from '../_shared/equity/companyRows.ts'
import { settleSnapshot } from '../_shared/equity/settleSnapshot.ts'
import { writePlan } from '../_shared/equity/writePlan.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { Refusal } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import type { Caller } from '../_shared/rights/caller.ts'

const id = z.uuid()
const count = z.number().int().nonnegative()
const amount = z.number().nonnegative()

export const roundClose = z.object({
  type: z.literal('round_close'),
  request: z.object({
    round_id: id,
    needs_approval: z.boolean(),
    safe_decisions: z.array(
      z.object({
        safe_id: id,
        seen: z.string(),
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
    new_class_name: z.string().optional(),
  }),
})

export const conversionDecision = z.object({
  type: z.literal('conversion_decision'),
  closingId: id,
  requestIds: z.array(id).min(1),
  approve: z.boolean(),
  reason: z.string().optional(),
})

export type RoundChange = z.infer<typeof roundClose> | z.infer<typeof conversionDecision>

const newId = () => crypto.randomUUID()

async function readRecords(db: Client, companyId: string): Promise<ClosingRecords> {
  const rows = companyRows(db, companyId)
  const [
    shareholders,
    shareClasses,
    rounds,
    safes,
    grants,
    warrants,
    conversionRequests,
    ledger,
    company,
  ] = await Promise.all([
    rows<Stored<Shareholder>>('shareholders'),
    rows<Stored<ShareClass>>('share_classes'),
    rows<Stored<FundingRound>>('funding_rounds'),
    rows<Stored<SafeInstrument>>('safes'),
    rows<OptionGrant & { notes: string | null }>('option_grants'),
    rows<Warrant>('warrants'),
    rows<Stored<ConversionRequest>>('safe_conversion_requests'),
    rows<EquityTransaction>('transactions'),
    db.from('sharewick_companies').select('option_pool_authorized').eq('id', companyId).single(),
  ])
  if (company.error) throw company.error
  return {
    shareholders,
    shareClasses,
    rounds,
    safes,
    grants: grants.map(withTerms),
    warrants,
    conversionRequests,
    ledger,
    optionPoolAuthorized: company.data.option_pool_authorized,
    today: localToday(),
  }
}

/** Only those who manage the workspace approve what others ask for. */
async function planDecision(
  change: z.infer<typeof conversionDecision>,
  person: Caller,
  companyId: string,
): Promise<Planned<ClosingPlan>> {
  const data = dataOf(
    await person.db
      .from('sharewick_round_closings')
      .select('id, round_id, request, created_at, company:sharewick_companies(workspace_id)')
      .eq('company_id', companyId)
      .eq('id', change.closingId)
      .maybeSingle<RoundClosing & { company: { workspace_id: string } }>(),
  )
  if (!data) return { problem: 'This round is no longer on record.' }
  await requireWorkspaceRole(person, data.company.workspace_id, 'admin')
  return planConversionDecision(change, data, await readRecords(person.db, companyId), newId)
}

/** Closes a round, now or once its conversions are approved, and says what came of it. */
export async function changeRound(
  change: RoundChange,
  { host, person, companyId }: { host: FunctionHost; person: Caller; companyId: string },
) {
  const { plan, problem } =
    change.type === 'round_close'
      ? planClosing(change.request, await readRecords(person.db, companyId), newId)
      : await planDecision(change, person, companyId)
  if (!plan) throw new Refusal(422, 'not_possible', problem)

  const snapshot = plan.snapshot && (await settleSnapshot(plan.snapshot, person.db, companyId))
  await writePlan(host, person, companyId, { ...plan, snapshot })
  const transactions = plan.transactions ?? []
  return {
    transactions: transactions.length,
    closed: plan.rounds.some(({ status }) => status === 'closed'),
    snapshot_id: snapshot?.id ?? null,
    shares_issued: transactions.reduce((sum, { shares }) => sum + shares, 0),
    safes_converted: plan.safes?.length ?? 0,
  }
}
