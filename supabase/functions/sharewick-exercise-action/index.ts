import { z } from 'zod'
import { localToday } from '#lib/day.ts'
import { normalizeEmail } from '#lib/email.ts'
import { type ExerciseRequest, planExerciseDecision } from '#lib/equity/exerciseGrant.ts'
import type { FundingRound, OptionGrant, Stored } from '#lib/equity/records.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { readFilled, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { askForExercise, exerciseWish } from '../_shared/equity/askForExercise.ts'
import { companyHoldings } from '../_shared/equity/companyHoldings.ts'
import { companyRows } from '../_shared/equity/companyRows.ts'
import { settleSnapshot } from '../_shared/equity/settleSnapshot.ts'
import { writePlan } from '../_shared/equity/writePlan.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.enum(['approve', 'decline', 'cancel']),
    request_id: z.uuid(),
    reason: z.string().max(2000).optional(),
  }),
  exerciseWish.extend({ action: z.literal('ask') }),
])

type StoredGrant = Stored<OptionGrant> & { company_id: string; notes: string | null }

/**
 * The addresses of whoever holds a grant, as the grant and the cap table know them. With an editor given, also those
 * that the editor has taken off it: nobody's options become a stranger's for as long as it takes to approve them.
 */
async function holderAddresses(
  host: FunctionHost,
  grant: StoredGrant,
  editorId?: string,
): Promise<string[]> {
  const db = asService(host)
  const holderId = readFilled(grant.shareholder_id)
  const changes = editorId
    ? dataOf(
        await db
          .from('sharewick_audit_log')
          .select('before_data')
          .eq('performed_by', editorId)
          .in('entity_id', holderId ? [grant.id, holderId] : [grant.id])
          .overlaps('changed_fields', ['recipient_email', 'shareholder_id', 'email']),
      )
    : []
  const before = changes.map(({ before_data }) => readObject(before_data))
  const holderIds = [holderId, ...before.map((row) => readFilled(row.shareholder_id))]
  const holders = dataOf(
    await db
      .from('sharewick_shareholders')
      .select('email')
      .in(
        'id',
        holderIds.filter((id) => id !== undefined),
      ),
  )
  return [
    grant.recipient_email,
    ...holders.map(({ email }) => email),
    ...before.flatMap((row) => [readText(row.recipient_email, ''), readText(row.email, '')]),
  ]
    .map(normalizeEmail)
    .filter(Boolean)
}

/**
 * Decides a request for an exercise; an approval issues the shares in the same breath. Holders ask, and
 * may withdraw what they asked for. Nobody approves their own exercise.
 */
export default async function decideExercise(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const wish = await readBody(request, body)
  const me = normalizeEmail(person.user.email)

  const grantOf = async (id: string) => {
    const found = dataOf(
      await person.db
        .from('sharewick_option_grants')
        .select()
        .eq('id', id)
        .maybeSingle()
        .overrideTypes<StoredGrant, { merge: false }>(),
    )
    if (!found) throw new Refusal(404, 'not_found', 'This grant is no longer on record.')
    return found
  }
  if (wish.action === 'ask') {
    const grant = await grantOf(wish.grant_id)
    if (!(await holderAddresses(host, grant)).includes(me)) {
      throw new Refusal(403, 'forbidden', 'Only the holder can ask for this.')
    }
    return askForExercise(host, withTerms(grant), wish, me)
  }

  const { request_id: id, ...decision } = wish
  const asked = dataOf(
    await person.db
      .from('sharewick_exercise_requests')
      .select()
      .eq('id', id)
      .maybeSingle<
        Stored<ExerciseRequest> & { company_id: string; requested_by_email: string | null }
      >(),
  )
  if (!asked) throw new Refusal(404, 'not_found', 'This request is no longer on record.')
  const companyId = asked.company_id
  const holders = await holderAddresses(host, await grantOf(asked.grant_id), person.user.id)
  const isOwn = [...holders, normalizeEmail(asked.requested_by_email)].includes(me)
  if (!(isOwn && decision.action === 'cancel')) {
    await requireCompany(person, companyId, 'people', true)
  }
  if (isOwn && decision.action === 'approve') {
    throw new Refusal(
      403,
      'forbidden',
      'These are your own options: someone else has to approve this.',
    )
  }

  const rows = companyRows(person.db, companyId)
  const [holdings, rounds, grants] = await Promise.all([
    companyHoldings(person.db, companyId),
    rows<FundingRound>('funding_rounds'),
    rows<Stored<OptionGrant> & { notes: string | null }>('option_grants'),
  ])
  const { plan, problem } = planExerciseDecision(
    decision,
    asked,
    { ...holdings, rounds, grants: grants.map(withTerms) },
    { today: localToday(), newId: () => crypto.randomUUID() },
  )
  if (!plan) throw new Refusal(422, 'not_possible', problem)
  const snapshot = plan.snapshot && (await settleSnapshot(plan.snapshot, person.db, companyId))
  await writePlan(host, person, companyId, { ...plan, snapshot })
  return reply({ ok: true })
}
