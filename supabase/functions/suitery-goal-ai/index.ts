import { z } from 'zod'
import { type GoalQuestion, goalAnswers, goalQuestion } from '#lib/organizations/goalAi.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ workspaceId: z.uuid(), question: goalQuestion })

const tasks: Record<GoalQuestion['action'], string> = {
  suggest_krs:
    'You help a team to set goals as objectives and key results. Suggest three to five key results for the objective: each can be measured, and together they show that it is reached.',
  goal_quality:
    'You judge how well a goal is put, from 0 to 5 in each dimension. Give at most four suggestions for a better wording or measure.',
  progress_analysis:
    'You judge how a goal is getting on. Use only what is given; say so where it is too little to tell.',
  risk_detection:
    'You look for goals that are about to go wrong: without check-ins, with low confidence, overdue, without an owner, or behind what the date asks for. Name only real risks, the gravest first.',
  weekly_digest:
    'You write a short digest of the goals of an organization for its members: what went well, what needs care, what comes next.',
}

/** Helps with goals: suggestions, judgements and digests of what the page shows anyway. */
export default async function suiteryGoalAi(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, question } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId)
  const { action, ...material } = question
  const answer = await askModel(host, {
    payer: { userId: person.user.id, workspaceId, app: 'suitery' },
    task: tasks[action],
    records: { today: new Date().toISOString().slice(0, 10), ...material },
    answer: goalAnswers[action] as z.ZodType<unknown>,
    signal: request.signal,
  })
  return reply({ answer })
}
