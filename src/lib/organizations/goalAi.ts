import { z } from 'zod'

/** What is asked of the AI about goals, and the form of each answer: for the page and the backend alike. */

export const riskKinds = [
  'stale',
  'low_confidence',
  'overdue',
  'no_owner',
  'behind_schedule',
] as const
export const severities = ['high', 'medium', 'low'] as const
export const assessments = ['on_track', 'ahead', 'needs_attention', 'behind', 'at_risk'] as const
export const trends = ['accelerating', 'steady', 'slowing', 'stalled'] as const

/** What makes a good goal, each judged from 0 to 5. */
export const qualityDimensions = {
  clarity: 'Clarity',
  measurability: 'Measurability',
  ambition: 'Ambition',
  relevance: 'Relevance',
  timing: 'Timing',
} as const

/** However long: what a model can't take is shortened on its way there. */
const line = z.string()
export const goalSummary = z.object({
  id: z.string(),
  title: line,
  description: line.optional(),
  status: z.string(),
  progress: z.number(),
  due_date: z.string().optional(),
  owner_name: line.optional(),
  team_name: line.optional(),
  key_results: z
    .array(z.object({ title: line, progress: z.number(), status: z.string() }))
    .max(200)
    .optional(),
  last_checkin_date: z.string().optional(),
  confidence: z.string().optional(),
})
export type GoalAISummary = z.infer<typeof goalSummary>

const many = { goals: z.array(goalSummary).max(200), org_name: line }
export const goalQuestion = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('suggest_krs'),
    objective_title: line,
    objective_description: line,
  }),
  z.object({ action: z.literal('goal_quality'), goal: goalSummary }),
  z.object({ action: z.literal('progress_analysis'), goal: goalSummary }),
  z.object({ action: z.literal('risk_detection'), ...many }),
  z.object({ action: z.literal('weekly_digest'), ...many }),
])
export type GoalQuestion = z.infer<typeof goalQuestion>

const score = z.number().min(0).max(5)
export const goalAnswers = {
  suggest_krs: z.object({
    key_results: z.array(
      z.object({
        title: z.string(),
        description: z.string(),
        target_value: z.number(),
        unit: z.string(),
      }),
    ),
  }),
  goal_quality: z.object({
    overall_score: score,
    scores: z.object({
      clarity: score,
      measurability: score,
      ambition: score,
      relevance: score,
      timing: score,
    }),
    suggestions: z.array(z.string()),
  }),
  progress_analysis: z.object({
    status_assessment: z.enum(assessments),
    velocity_trend: z.enum(trends),
    estimated_completion: z.string().optional(),
    insights: z.array(z.string()),
    recommendations: z.array(z.string()),
  }),
  risk_detection: z.object({
    risks: z.array(
      z.object({
        goal_id: z.string().describe('The id of the goal, as given'),
        kind: z.enum(riskKinds),
        severity: z.enum(severities),
        reason: z.string().describe('Why, in one sentence'),
      }),
    ),
  }),
  weekly_digest: z.object({
    headline: z.string(),
    summary: z.string(),
    wins: z.array(z.string()),
    concerns: z.array(z.string()),
    next_steps: z.array(z.string()),
  }),
}
export type GoalAnswer<Action extends keyof typeof goalAnswers> = z.infer<
  (typeof goalAnswers)[Action]
>
