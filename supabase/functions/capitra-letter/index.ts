import { z } from 'zod'
import { mostLetters } from '#lib/fundraising/letters.ts'
import { writeLetters } from '../_shared/fundraising/writeLetters.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspaceId: z.uuid(),
  investorIds: z.array(z.uuid()).min(1).max(mostLetters),
  subject: z.string().trim().min(1).max(500),
  text: z.string().trim().min(1).max(100_000),
  isUpdate: z.boolean().optional(),
})

/** Writes to investors in the caller's name: a letter, or an update to many. */
export default async function sendLetters(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  await requireWorkspaceRole(person, asked.workspaceId, 'editor')
  // With the caller's own eyes: whom a company holds back finds none of them.
  const { data } = await person.db
    .from('capitra_investors')
    .select('id')
    .in('id', asked.investorIds)
  const { sent, left_out } = await writeLetters(host, {
    ...asked,
    authorId: person.user.id,
    investorIds: data?.map(({ id }) => id) ?? [],
  })
  return reply({ sent, leftOut: left_out })
}
