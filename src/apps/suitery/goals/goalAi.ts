/*
 * Sends typed questions about goals to the server function and hands back the answer that fits the
 * kind of question. The hook wraps the request in useAiCall, which supplies the abort signal, and
 * adds the workspace to the body. A helper beside it cuts a goal down to the fields that a
 * question may carry.
 */
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { GoalAISummary, GoalAnswer, GoalQuestion } from '#lib/organizations/goalAi.ts'
import type { Goal } from '../records/goals.ts'
import type { OrganizationState } from '../records/organization.ts'

/**
 * Keyed by action, so a new kind of question doesn't compile until it has its two texts: the first
 * for the console, the second for the toast.
 */
const failures: Record<GoalQuestion['action'], [log: string, toast: string]> = {
  suggest_krs: ['AI suggest KRs error:', 'Failed to generate suggestions'],
  goal_quality: ['AI quality analysis error:', 'Failed to analyze goal quality'],
  progress_analysis: ['AI progress analysis error:', 'Failed to analyze progress'],
  risk_detection: ['AI risk detection error:', 'Failed to detect risks'],
  weekly_digest: ['AI weekly digest error:', 'Failed to generate digest'],
}

/** A goal as the model reads it; what has no value is left out. */
export const summaryOf = (goal: Goal, { personOf }: Pick<OrganizationState, 'personOf'>) => {
  const { id, title, description, status, progress, due_date, owner_id, team } = goal
  // Spreading a falsy value adds no key, so a null due date or a goal without key results leaves
  // no trace. Progress is set without a condition, because 0 is a real value that a truthiness
  // check would drop.
  return {
    id,
    title,
    ...(description && { description }),
    status,
    progress,
    ...(due_date && { due_date }),
    ...(owner_id && { owner_name: personOf(owner_id).name }),
    ...(team && { team_name: team.name }),
    ...(goal.key_results.length > 0 && {
      key_results: goal.key_results.map((result) => ({
        title: result.title,
        progress: result.progress,
        status: result.status,
      })),
    }),
  } satisfies GoalAISummary
}

type Question<Action extends GoalQuestion['action']> = Extract<GoalQuestion, { action: Action }>

/** Asks the AI one kind of question about goals. A failure is told here. */
export function useGoalAI<Action extends GoalQuestion['action']>() {
  const { currentWorkspace } = useWorkspace()
  return useAiCall(async (question: Question<Action>, signal) => {
    try {
      const body = { workspaceId: currentWorkspace?.id ?? '', question }
      const { answer } = await callFunction('suitery-goal-ai', body, signal)
      // The cast ties the answer to the action of the question for the type checker; nothing is
      // checked at run time.
      return answer as GoalAnswer<Action>
    } catch (error) {
      // An aborted call was ended on purpose, so it is neither logged nor shown as a failure.
      if (!signal.aborted) {
        const [log, title] = failures[question.action]
        console.error(log, error)
        toast.error(title, { description: error instanceof Error ? error.message : undefined })
      }
      // Thrown again in both cases, so that useAiCall sees the call fail instead of resolving
      // without an answer.
      throw error
    }
  })
}
