/*
 * Gives a screen a typed way to call the "examora-ai" function for one action. The action picks
 * both what may be asked and what comes back, and the current workspace is added to each call.
 */
import { useAiCall } from '#core/ai/useAiCall.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import type { QuestionDraft } from '../records/tests.ts'
import { useExamora } from './useExamora.ts'

export interface WrittenChallenge {
  language?: string | null
  difficulty?: string | null
  title: string
  description: string
  starter_code?: string | null
  solution_code?: string | null
  duration_minutes?: number | null
  tags?: string[] | null
  test_cases: {
    input: string
    expected_output: string
    is_hidden?: boolean | null
    description?: string | null
  }[]
}

/**
 * What each action answers with, by the action's name. The result is cast to these types and not
 * checked at run time, so they must agree with what the function returns.
 */
interface Answers {
  generate_questions: { questions: QuestionDraft[] }
  generate_coding_challenge: WrittenChallenge
  summarize_result: { text: string }
  propose_points: { points: number; reasons: string }
  calibrate: { text: string }
  rank: { order: { person: number; reason: string }[] }
}

/**
 * The request without the two fields that the hook fills in itself.
 */
type Asked<Action> = Omit<
  Extract<BodyOf<'examora-ai'>, { action: Action }>,
  'action' | 'workspaceId'
>

/** Asks a model to write or to think along, for one screen. */
export function useExamoraAI<Action extends keyof Answers>(
  action: Action,
  onAnswer?: (answer: Answers[Action], asked: Asked<Action>) => void,
) {
  const { workspaceId } = useExamora()
  return useAiCall(async (asked: Asked<Action>, signal) => {
    // The action and workspace come after the spread, so nothing in what was asked can replace
    // them.
    const body = { ...asked, action, workspaceId } as unknown as BodyOf<'examora-ai'>
    const { result } = await callFunction('examora-ai', body, signal)
    return result as unknown as Answers[Action]
  }, onAnswer)
}
