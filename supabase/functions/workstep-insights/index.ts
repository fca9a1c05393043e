import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const count = z.number().min(0)

export const body = z.object({
  workspaceId: z.uuid(),
  action: z.literal('status_report'),
  stats: z.object({
    total: count,
    completed: count,
    overdue: count,
    in_progress: count,
    completion_rate: count,
    avg_completion_days: count,
  }),
  team_summary: z
    .array(
      z.object({ name: z.string().max(200), completed: count, in_progress: count, overdue: count }),
    )
    .max(8),
  project_name: z.string().max(300),
  date_range: z.string().max(20),
  weekly_trend: z.array(z.object({ start: z.string(), created: count, completed: count })).max(4),
})

const answer = z.object({
  insights: z
    .array(
      z.object({
        type: z.enum(['success', 'warning', 'info', 'tip']),
        text: z.string().trim().min(1).max(400),
      }),
    )
    .min(2)
    .max(6),
})

/** What a project's figures say, for its status report. The figures themselves are written by the page. */
export default async function readFigures(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, action: _, ...figures } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'viewer')
  const { insights } = await askModel(host, {
    payer: { userId: person.user.id, app: 'workstep', workspaceId },
    task: 'Say in two to six sentences what these figures of a project mean for whoever leads it: what goes well, what is at risk, and what to do about it. Use nothing but the figures, and invent no reasons.',
    records: figures,
    answer,
    signal: request.signal,
  })
  return reply({ insights })
}
