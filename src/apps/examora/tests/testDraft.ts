import type { AssessmentSettings } from '#lib/assessments/assessmentSettings.ts'
import { readBoolean, readObject } from '#lib/read.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import type { AssessmentTest, TestDraft } from '../records/tests.ts'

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
