import { z } from 'zod'
import { findConflicts, type KnownParty } from '#lib/legal/conflicts.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { checkParties } from '../_shared/legal/checkParties.ts'
import { requirePractice } from '../_shared/legal/requirePractice.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const name = z.string().trim().max(300)

export const body = z.object({
  workspaceId: z.uuid(),
  /** Names that are in no matter yet, such as those of a first call; without them, parties that nobody looked for. */
  parties: z
    .array(
      z.object({
        name: name.min(1),
        company: name.nullish(),
        email: name.nullish(),
        role: z.enum(['client', 'opposing', 'witness', 'related']),
      }),
    )
    .max(100)
    .optional(),
})

/** Says at once who of some parties had another part in the practice's matters. */
export default async function checkConflicts(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, parties } = await readBody(request, body)
  await requirePractice(person, workspaceId)
  if (!parties) return reply({ count: await checkParties(host, workspaceId), found: [] })

  const known = dataOf(
    await asService(host).rpc('juriva_known_parties', {
      p_workspace_id: workspaceId,
      p_roles: parties.map(({ role }) => role),
    }),
  ) as unknown as KnownParty[]
  const fresh = parties.map((party, n) => ({ ...party, id: String(n) }))
  const found = findConflicts(fresh, known).slice(0, 200)
  const others = dataOf(
    await person.db
      .from('juriva_parties')
      .select('id, name, role, juriva_matters(id, title, matter_number, status)')
      .in(
        'id',
        found.map(({ other_id }) => other_id),
      ),
  )
  return reply({
    count: found.length,
    found: found.flatMap(({ party_id, other_id, severity, reason }) => {
      const other = others.find(({ id }) => id === other_id)
      const matter = other?.juriva_matters
      return matter
        ? [{ party: Number(party_id), severity, reason, other: other.name, matter }]
        : []
    }),
  })
}
