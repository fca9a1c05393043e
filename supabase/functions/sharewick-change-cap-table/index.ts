/*
 * Answers a request to change who holds which shares. The caller, the body and the rights in the
 * company are checked first; then round closings and decisions go to `changeRound`, and other
 * changes are planned here from the company's rows. The planners return a plan or a problem, and
 * `writePlan` is the single step that writes, at the very end. A change sent with an entry id is
 * looked up before it is planned, so that a repeated request gets its answer without a second
 * entry.
 */
import { z } from 'zod'
import { localToday } from '#lib/day.ts'
import { endOf } from '#lib/equity/capTableOn.ts'
import type { Planned } from '#lib/equity/capTablePlan.ts'
import type {
  EquityTransaction,
  FundingRound,
  OptionGrant,
  SafeInstrument,
  Stored,
  Warrant,
} from '#lib/equity/records.ts'
import { planReopening, type ReopeningRecords } from '#lib/equity/reopenRound.ts'
import { planReversal } from '#lib/equity/reverseTransaction.ts'
import { planTransfer } from '#lib/equity/transferShares.ts'
import { planWarrantExercise } from '#lib/equity/warrants.ts'
import type { Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { companyHoldings } from '../_shared/equity/companyHoldings.ts'
import { companyRows } from '../_shared/equity/companyRows.ts'
import { writePlan } from '../_shared/equity/writePlan.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'
import { changeRound, conversionDecision, type RoundChange, roundClose } from './changeRound.ts'
import { recordedBefore } from './recordedBefore.ts'

const id = z.uuid()
/**
 * A calendar day without a time, such as 2024-05-01, so that `plan` can compare it with today.
 */
const day = z.iso.date()
const count = z.number().int().nonnegative()
const amount = z.number().nonnegative()

/**
 * `buyerId` may be left out because a buy-back has no buyer: the shares return to the company.
 */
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
/**
 * Without `shares` the reversal takes back what is left: of 1000 sold with 400 already returned,
 * that is 600.
 */
const reversal = z.object({
  type: z.literal('reversal'),
  transactionId: id,
  shares: count.optional(),
})
const roundReopening = z.object({ type: z.literal('round_reopening'), roundId: id })
const warrantExercise = z.object({
  type: z.literal('warrant_exercise'),
  warrantId: id,
  shares: count,
  date: day.nullish(),
  fairValue: amount.nullish(),
})
/**
 * The `type` picks the schema that the change is checked against, so no two of them may share the
 * same one.
 */
export const body = z.object({
  companyId: id,
  /** Of the entry that this makes. A dialog keeps it, so that nothing is entered twice when a reply gets lost. */
  entryId: id.optional(),
  change: z.discriminatedUnion('type', [
    transfer,
    reversal,
    roundReopening,
    warrantExercise,
    roundClose,
    conversionDecision,
  ]),
})

export type CapTableChange = z.infer<typeof body>['change']
/**
 * What `plan` has to handle. Its switch has no default, so with strict null checks a new kind of
 * change without a case fails to compile.
 */
export type Movement = Exclude<CapTableChange, RoundChange>

const newId = () => crypto.randomUUID()

/** Works a change out from the rows as the caller sees them. */
async function plan(change: Movement, db: Client, companyId: string): Promise<Planned> {
  const rows = companyRows(db, companyId)
  const holdings = await companyHoldings(db, companyId)
  // Read once, so that the day check and the planners agree even when midnight passes during the
  // request.
  const today = localToday()
  // A function and not a value, because sales and warrant exercises do without these five reads.
  // The transactions are left out of the type since the two cases that use it load different parts
  // of the ledger.
  const instruments = async (): Promise<Omit<ReopeningRecords, 'transactions'>> => {
    const [safes, warrants, grants, rounds, company] = await Promise.all([
      rows<Stored<SafeInstrument>>('safes'),
      rows<Stored<Warrant>>('warrants'),
      rows<Stored<OptionGrant>>('option_grants'),
      rows<Stored<FundingRound>>('funding_rounds'),
      db.from('sharewick_companies').select('option_pool_authorized').eq('id', companyId).single(),
    ])
    const { option_pool_authorized: optionPoolAuthorized } = dataOf(company)
    return { ...holdings, safes, warrants, grants, rounds, optionPoolAuthorized, today }
  }
  switch (change.type) {
    case 'transfer': {
      // A sale dated before today also needs what happened to the seller since. For a sale dated 3
      // March and entered on 10 March, that is the entries from the end of 3 March on that name
      // the seller in any of three columns. Without a date, or with today's, the list is empty.
      // The filter text is put together by hand and relies on the schema having admitted a UUID as
      // `sellerId`.
      const { date, sellerId } = change
      // Nobody sells on a day what they got later.
      const since =
        date && date < today
          ? dataOf(
              await db
                .from('sharewick_transactions')
                .select()
                .eq('company_id', companyId)
                .gte('created_at', endOf(date))
                .or(
                  ['shareholder_id', 'from_shareholder_id', 'to_shareholder_id']
                    .map((column) => `${column}.eq.${sellerId}`)
                    .join(),
                )
                .overrideTypes<EquityTransaction[], { merge: false }>(),
            )
          : []
      return planTransfer(change, holdings, { today, newId, since })
    }
    case 'reversal': {
      // Starts a new query at each call, so the filters of the first read do not carry over into
      // the second.
      const ledger = () => db.from('sharewick_transactions').select().eq('company_id', companyId)
      const transaction = dataOf(
        await ledger()
          .eq('id', change.transactionId)
          .maybeSingle()
          .overrideTypes<EquityTransaction, { merge: false }>(),
      )
      // Checked before the larger reads below, which need the row to know how much of the ledger
      // to load.
      if (!transaction) return { problem: 'This transaction is no longer on record.' }
      // What a round issued goes back with all that followed from it; of a sale its reversals are enough, and
      // not a ledger of thousands.
      const transactions = transaction.round_id
        ? await rows<EquityTransaction>('transactions')
        : dataOf(
            await ledger()
              .or(`id.eq.${transaction.id},reversed_transaction_id.eq.${transaction.id}`)
              .overrideTypes<EquityTransaction[], { merge: false }>(),
          )
      // Approved requests matter just for shares that came from an exercise; for other entries the
      // planner gets an empty list.
      const exerciseRequests =
        transaction.transaction_type === 'exercise'
          ? dataOf(
              await db
                .from('sharewick_exercise_requests')
                .select()
                .eq('grant_id', transaction.instrument_id ?? '')
                .eq('status', 'approved'),
            )
          : []
      const records = { ...(await instruments()), transactions, exerciseRequests }
      return planReversal(transaction, records, { newId, shares: change.shares })
    }
    case 'round_reopening': {
      // Unlike the reversal of a sale, reopening reads the company's whole ledger.
      const records = {
        ...(await instruments()),
        transactions: await rows<EquityTransaction>('transactions'),
      }
      const round = records.rounds.find(({ id }) => id === change.roundId)
      if (!round) return { problem: 'This round is no longer on record.' }
      return planReopening(round, records, newId)
    }
    case 'warrant_exercise': {
      // The search runs over the rows of this company, so the id of a warrant elsewhere is
      // answered as not on record.
      const warrant = (await rows<Stored<Warrant>>('warrants')).find(
        ({ id }) => id === change.warrantId,
      )
      if (!warrant) return { problem: 'This warrant is no longer on record.' }
      return planWarrantExercise(warrant, change, holdings, { today, newId })
    }
  }
}

/** The one way to move shares: a sale, a buy-back, a reversal, an exercised warrant, a closed round. */
export default async function changeCapTable(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { companyId, entryId, change } = await readBody(request, body)
  // Comes before anything is read or planned for the change; a viewer is turned away with
  // 'forbidden'.
  await requireCompany(person, companyId, 'ownership', true)
  // Closings and decisions leave here, and the entry id plays no part in them. The return also
  // narrows the type of `change` to what `plan` accepts.
  if (change.type === 'round_close' || change.type === 'conversion_decision') {
    return reply(await changeRound(change, { host, person, companyId }))
  }
  // Has to come before planning, since a sale that is already entered would otherwise be planned
  // again from the new holdings and move the shares twice. The answer is 1 because an entry id is
  // given just to plans with a single entry.
  if (entryId && (await recordedBefore(entryId, change, { db: person.db, companyId }))) {
    return reply({ transactions: 1 })
  }
  const planned = await plan(change, person.db, companyId)
  // For example, taking back 601 shares when 600 are left ends here, with the planner's reason in
  // the reply and nothing written.
  if (!planned.plan) throw new Refusal(422, 'not_possible', planned.problem)
  const { transactions } = planned.plan
  const [only] = transactions
  // The sent id replaces the planned one when there is exactly one entry, which is how a repeat
  // can be recognized. Several entries keep their own ids, since one id cannot stand for them all.
  const entries =
    entryId && only && transactions.length === 1 ? [{ ...only, id: entryId }] : transactions
  await writePlan(host, person, companyId, { ...planned.plan, transactions: entries })
  return reply({ transactions: transactions.length })
}
