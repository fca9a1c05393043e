/*
 * Checks a holder's wish to exercise options against the grant and then records it. Shares that
 * still wait in earlier requests count as used, so several small requests can't together pass what
 * one large request couldn't. Whether the grant belongs to the holder must be settled before the
 * call.
 */
import { z } from 'zod'
import { localToday } from '#lib/day.ts'
import { exerciseProblem } from '#lib/equity/exerciseGrant.ts'
import type { Grant } from '#lib/grants/grant.ts'
import { sum } from '#lib/number.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

/**
 * Shares must be a whole number above zero, so an empty or negative wish fails before the grant is
 * looked at.
 */
export const exerciseWish = z.object({
  grant_id: z.uuid(),
  shares: z.number().int().positive(),
  payment_method: z.enum(['cash', 'bank_transfer', 'check']),
})

/** Notes what a holder wants to exercise of a grant, which the caller knows to be theirs. */
export async function askForExercise(
  host: FunctionHost,
  /** With the terms that its notes hold. */
  grant: Grant,
  { shares, payment_method }: Omit<z.infer<typeof exerciseWish>, 'grant_id'>,
  email: string,
): Promise<Response> {
  const db = asService(host)
  const waiting = dataOf(
    await db
      .from('sharewick_exercise_requests')
      .select('shares')
      .eq('grant_id', grant.id)
      .eq('status', 'pending'),
  )
  const asked = sum(waiting.map((request) => request.shares))
  // The sum is tested, not the new wish alone: with 300 pending and 200 more asked for, the grant
  // must allow 500 today.
  if (exerciseProblem(grant, asked + shares, localToday())) {
    const reason =
      asked > 0
        ? 'These are more options than you can exercise, with those that you have asked for already.'
        : 'You can’t exercise so many options of this grant today.'
    throw new Refusal(422, 'not_possible', reason)
  }
  dataOf(
    await db.rpc('sharewick_ask_for_exercise', {
      p_grant_id: grant.id,
      p_shares: shares,
      p_payment_method: payment_method,
      p_email: email,
    }),
  )
  return Response.json({ ok: true })
}
