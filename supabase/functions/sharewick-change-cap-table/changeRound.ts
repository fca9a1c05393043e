/*
 * Closes a funding round, either straight from a request or by deciding on the conversions of one
 * that is waiting. Both ways read the company's records through the caller's own client, find out
 * which SAFEs have changed since their shares were worked out, and hand all of it to a planner
 * that answers with a plan or a problem. `changeRound` turns a problem into a refusal, and
 * otherwise writes the plan in a single call and sums it up for the reply.
 */
import { z } from 'zod'
import { localToday } from '#lib/day.ts'
import type { Planned } from '#lib/equity/capTablePlan.ts'
import { inOwnCurrency } from '#lib/equity/conversion.ts'
import type {
  EquityTransaction,
  FundingRound,
  OptionGrant,
  SafeInstrument,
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
  withVersions,
} from '#lib/equity/roundApproval.ts'
import type { RoundCloseRequest } from '#lib/equity/roundClose.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import type { Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { companyHoldings } from '../_shared/equity/companyHoldings.ts'
import { companyRows } from '../_shared/equity/companyRows.ts'
import { settleSnapshot } from '../_shared/equity/settleSnapshot.ts'
import { writePlan } from '../_shared/equity/writePlan.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { Refusal } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import type { Caller } from '../_shared/rights/caller.ts'

const id = z.uuid()
/**
 * Shares are whole numbers and amounts may have fractions; zero passes in both.
 */
const count = z.number().int().nonnegative()
const amount = z.number().nonnegative()

/**
 * The name is trimmed before its length is checked, so one made of spaces is refused.
 */
const holding = z.object({
  name: z.string().trim().min(1),
  email: z.string().nullish(),
  shares: count,
  price_per_share: amount,
  invested_amount: amount,
  type: z.literal('vc'),
  share_class_id: id.nullable(),
})

/**
 * `seen` has to be the `updated_at` of the SAFE exactly as it was read. It is compared as text
 * later, so the same moment written in another format would count as a change.
 */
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
    new_investor: holding.nullable(),
    other_investors: z.array(holding.extend({ amount })).max(200).optional(),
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

/**
 * One answer covers all the requests listed, and an empty list is refused here.
 */
export const conversionDecision = z.object({
  type: z.literal('conversion_decision'),
  closingId: id,
  requestIds: z.array(id).min(1),
  approve: z.boolean(),
  reason: z.string().optional(),
})

export type RoundChange = z.infer<typeof roundClose> | z.infer<typeof conversionDecision>

const newId = () => crypto.randomUUID()

/**
 * The reads do not depend on each other and run together. The currency comes with the holdings,
 * which is why the SAFEs are converted after all of them are in.
 */
async function readRecords(db: Client, companyId: string): Promise<ClosingRecords> {
  const rows = companyRows(db, companyId)
  const [holdings, rounds, safes, grants, warrants, conversionRequests, ledger, company] =
    await Promise.all([
      companyHoldings(db, companyId),
      rows<Stored<FundingRound>>('funding_rounds'),
      rows<Stored<SafeInstrument>>('safes'),
      rows<OptionGrant & { notes: string | null }>('option_grants'),
      rows<Warrant>('warrants'),
      rows<Stored<ConversionRequest>>('safe_conversion_requests'),
      rows<EquityTransaction>('transactions'),
      db.from('sharewick_companies').select('option_pool_authorized').eq('id', companyId).single(),
    ])
  if (company.error) throw company.error
  // The holdings are spread first, so that the fields named below win over any of the same name.
  return {
    ...holdings,
    rounds,
    safes: inOwnCurrency(safes, holdings.currency),
    grants: grants.map(withTerms),
    warrants,
    conversionRequests,
    ledger,
    optionPoolAuthorized: company.data.option_pool_authorized,
    today: localToday(),
  }
}

/**
 * The comparison of versions and the plan work from the same records, so they cannot disagree
 * about what a SAFE looked like.
 */
async function planRequest(request: RoundCloseRequest, db: Client, companyId: string) {
  const records = await readRecords(db, companyId)
  const terms = await changedTerms(db, request, records)
  return planClosing(request, { ...records, changedTerms: terms }, newId)
}

/** What has been changed in the SAFEs of a request since its shares were worked out. */
async function changedTerms(
  db: Client,
  { safe_decisions: decisions }: RoundCloseRequest,
  { safes }: ClosingRecords,
): Promise<Map<string, string[]>> {
  // A SAFE that is no longer among the records has no version, which differs from any `seen`, so
  // it counts as changed as well.
  const versions = new Map(safes.map((safe) => [safe.id, safe.updated_at]))
  const changed = decisions.filter(({ safe_id, seen }) => versions.get(safe_id) !== seen)
  // With nothing changed, the audit log need not be read.
  if (changed.length === 0) return new Map()
  const entries = dataOf(
    await db
      .from('sharewick_audit_log')
      .select('entity_id, changed_fields, created_at')
      .eq('entity_type', 'safe')
      .in(
        'entity_id',
        changed.map(({ safe_id }) => safe_id),
      ),
  )
  return new Map(
    changed.map(({ safe_id, seen }) => {
      // Both times are compared as text, which follows the clock as long as they are written in
      // the same format and zone.
      const fields = entries
        .filter((entry) => entry.entity_id === safe_id && entry.created_at > seen)
        .flatMap((entry) => entry.changed_fields ?? [])
      // Two corrections of `valuation_cap` give one "valuation cap", ready for a message. A SAFE
      // without matching entries still gets its key, with an empty list, so that it remains marked
      // as changed.
      return [safe_id, [...new Set(fields)].map((field) => field.replaceAll('_', ' '))]
    }),
  )
}

/** Only those who manage the workspace approve what others ask for. */
async function planDecision(
  change: z.infer<typeof conversionDecision>,
  person: Caller,
  companyId: string,
): Promise<Planned<ClosingPlan>> {
  // Asking for the company as well as the id keeps a closing of another company from being decided
  // under this one.
  const data = dataOf(
    await person.db
      .from('sharewick_round_closings')
      .select('id, round_id, request, created_at, company:sharewick_companies(workspace_id)')
      .eq('company_id', companyId)
      .eq('id', change.closingId)
      .maybeSingle<RoundClosing & { company: { workspace_id: string } }>(),
  )
  if (!data) return { problem: 'This round is no longer on record.' }
  // The workspace is known from the row just read, so this check cannot come earlier. It is
  // stricter than the one in index.ts, which lets editors through.
  await requireWorkspaceRole(person, data.company.workspace_id, 'admin')
  const records = await readRecords(person.db, companyId)
  // From here on this request stands in for the stored one, both in the comparison and in the
  // plan.
  const request = withVersions(data, records.safes)
  const terms = await changedTerms(person.db, request, records)
  return planConversionDecision(
    change,
    { ...data, request },
    { ...records, changedTerms: terms },
    newId,
  )
}

/** Closes a round, now or once its conversions are approved, and says what came of it. */
export async function changeRound(
  change: RoundChange,
  { host, person, companyId }: { host: FunctionHost; person: Caller; companyId: string },
) {
  const { plan, problem } =
    change.type === 'round_close'
      ? await planRequest(change.request, person.db, companyId)
      : await planDecision(change, person, companyId)
  // Nothing has been written up to here, so a refusal leaves the round as it was.
  if (!plan) throw new Refusal(422, 'not_possible', problem)

  // The snapshot is settled before the write because it is part of the plan. A plan without one
  // skips this step and yields a null id below.
  const snapshot = plan.snapshot && (await settleSnapshot(plan.snapshot, person.db, companyId))
  await writePlan(host, person, companyId, { ...plan, snapshot })
  // A plan that issues nothing yet, such as a closing that waits for approval, ends with 0
  // transactions and 0 shares. One with 1,000,000, 500,000, 2,000,000 and 500,000 shares gives
  // 4,000,000.
  const transactions = plan.transactions ?? []
  return {
    transactions: transactions.length,
    closed: plan.rounds.some(({ status }) => status === 'closed'),
    snapshot_id: snapshot?.id ?? null,
    shares_issued: transactions.reduce((sum, { shares }) => sum + shares, 0),
    safes_converted: plan.safes?.length ?? 0,
  }
}
