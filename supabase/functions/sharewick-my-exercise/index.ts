import { askForExercise, exerciseWish } from '../_shared/equity/askForExercise.ts'
import { type EquityLink, personRows } from '../_shared/equity/personRows.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'

/** A holder asks in the portal to exercise options; the company decides. */
export default openToOutsiders(async (request, host) => {
  const link = await visitor<EquityLink>(request, host, 'equity')
  const { grant_id: id, ...wish } = await readBody(request, exerciseWish)
  const grant = (await personRows(host, link)).grants.find((own) => own.id === id)
  if (!grant) throw new Refusal(404, 'not_found', 'This grant is no longer on record.')
  return askForExercise(host, grant, wish, link.proved_email)
})
