import { z } from 'zod'
import { dayOf } from '#lib/day.ts'
import { type ExerciseRequest, planExerciseDecision } from '#lib/equity/exerciseGrant.ts'
import type { OptionGrant, ShareClass, Shareholder, Stored } from '#lib/equity/records.ts'
import { withTerms } from '#lib/notes/grantTerms.ts'
import { requireCompany } from '../_shared/access.ts'
import { caller } from '../_shared/caller.ts'
import type { FunctionHandler } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { readCompanyRows } from '../_shared/readCompanyRows.ts'
import { Refusal } from '../_shared/reply.ts'
import { writePlan } from '../_shared/writePlan.ts'

const body = z.object({
  action: z.enum(['approve', 'decline', 'cancel']),
  request_id: z.uuid(),
  reason: z.string().max(2000).optional(),
})

type RequestWithGrant = Stored<ExerciseRequest> & {
  company_id: string
  grant: Stored<OptionGrant> & { notes: string | null }
}

/** Decides a request for an exercise; an approval issues the shares in the same breath. */
const decideExercise: FunctionHandler = async (request, host) => {
  const person = await caller(request, host)
  const { request_id: id, ...decision } = await readBody(request, body)
  const { data: asked, error } = await person.db
    .from('sharewick_exercise_requests')
    .select('*, grant:sharewick_option_grants(*)')
    .eq('id', id)
    .maybeSingle<RequestWithGrant>()
  if (error) throw error
  if (!asked) throw new Refusal(404, 'not_found', 'This request is no longer on record.')
  const companyId = asked.company_id
  await requireCompany(person, companyId, 'people', true)

  const [shareholders, shareClasses] = await Promise.all([
    readCompanyRows<Stored<Shareholder>>(person.db, 'sharewick_shareholders', companyId),
    readCompanyRows<Stored<ShareClass>>(person.db, 'sharewick_share_classes', companyId),
  ])
  const { plan, problem } = planExerciseDecision(
    decision,
    asked,
    { shareholders, shareClasses, grant: withTerms(asked.grant) },
    { today: dayOf(new Date()), newId: () => crypto.randomUUID() },
  )
  if (!plan) throw new Refusal(422, 'not_possible', problem)
  await writePlan(host, person, companyId, plan, 'sharewick_write_exercise')
  return Response.json({ ok: true })
}
export default decideExercise
