import type { AssessmentSettings } from '#lib/assessments/assessmentSettings.ts'
import { readBoolean, readObject } from '#lib/read.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import { textIn } from '../questions/questionDraft.ts'
import type { AssessmentTest, QuestionDraft, TestDraft } from '../records/tests.ts'

/** A test while somebody composes it. */
export interface BuiltTest {
  title: string
  description: string
  category: string
  difficulty: string
  /** As typed, separated by commas. */
  tags: string
  duration_minutes: number
  passing_score: number
  randomize: boolean
  show_results: boolean
  anti_cheat: boolean
}

/** What a new test begins with, by what the workspace has chosen. */
export const newTest = (settings: AssessmentSettings): BuiltTest => ({
  title: '',
  description: '',
  category: 'custom',
  difficulty: 'intermediate',
  tags: '',
  duration_minutes: 30,
  passing_score: settings.defaultPassingScore,
  randomize: settings.randomizeQuestions,
  show_results: settings.showResultsToCandidate,
  anti_cheat: true,
})

export function builtFrom(test: AssessmentTest): BuiltTest {
  const settings = readObject(test.settings)
  return {
    ...test,
    description: test.description ?? '',
    tags: writeTags(test.tags).replaceAll(';', ','),
    randomize: readBoolean(settings.randomize, true),
    show_results: readBoolean(settings.show_results, false),
    anti_cheat: readBoolean(settings.anti_cheat, true),
  }
}

export function storedTest(id: string | undefined, test: BuiltTest): TestDraft {
  const { randomize, show_results, anti_cheat, tags, title, description, ...rest } = test
  return {
    ...(id && { id }),
    title: title.trim(),
    description: description.trim() || null,
    category: rest.category,
    difficulty: rest.difficulty,
    duration_minutes: rest.duration_minutes,
    passing_score: rest.passing_score,
    tags: readTags(tags),
    settings: { randomize, show_results, anti_cheat },
  }
}

/** Why a test can't be stored as it stands. An unfinished question can: its test only asks nobody yet. */
export function problemWith(
  { title, duration_minutes: minutes, passing_score }: BuiltTest,
  questions: readonly QuestionDraft[],
): string | undefined {
  if (!title.trim()) return 'Please enter a title'
  if (!Number.isInteger(minutes) || minutes < 1 || minutes > 1440)
    return 'Enter a duration between 1 and 1,440 minutes'
  if (!(passing_score >= 0 && passing_score <= 100))
    return 'Enter a passing score between 0 and 100%'
  const dear = questions.find(({ points = 1 }) => points > 10_000)
  return dear && `“${textIn(dear.content.text)}” has more than 10,000 points`
}
