import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspaceId: z.uuid(),
  /** What the board is about. */
  description: z.string().min(1).max(5000),
})

const written = z.object({
  title: z.string().max(200),
  form: z
    .enum([
      'notes',
      'columns',
      'process',
      'mindmap',
      'swot',
      'pestle',
      'proscons',
      'leancanvas',
      'stakeholder',
      'threehorizons',
    ])
    .describe('How the thoughts are best laid out'),
  groups: z
    .array(
      z.object({
        name: z.string().max(200).describe('The heading of the group; of a process, the step'),
        items: z.array(z.string().min(1).max(300)).max(12),
      }),
    )
    .min(1)
    .max(12),
})

const task = `Fill a whiteboard as it is described, in the language of the description. Choose the form that fits best:
- notes: loose ideas, in one group
- columns: ideas under headings
- process: one group for each step in order, its items what matters there
- mindmap: one group for each branch around the title
- swot (strengths, weaknesses, opportunities, threats), pestle (political, economic, social, technological, legal, environmental), proscons (pros, cons), leancanvas (problem, solution, metrics, value, advantage, channels, segments, costs, revenue), stakeholder (satisfy, manage, monitor, inform), threehorizons (1, 2, 3): groups in exactly this order
Write short notes of a few words each. Leave out figures that the description doesn't name.`

/** Thinks of what belongs on a board. The page lays it out. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, description } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const plan = await askModel(host, {
    payer: { userId: person.user.id, app: 'slatewell', workspaceId },
    task,
    input: [description],
    answer: written,
    signal: request.signal,
  })
  return reply(plan)
}
