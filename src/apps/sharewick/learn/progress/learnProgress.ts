import { useSyncExternalStore } from 'react'
import { localToday } from '#lib/day.ts'
import {
  type ArticleRead,
  recordArticleRead as awardArticleRead,
  recordQuizResult as awardQuiz,
  emptyProgress,
  type LearningProgress,
  parseLearningProgress,
} from '#lib/equity/learningProgress.ts'
import { storedText, storeLocally } from './learnStorage.ts'
import {
  completedKey,
  markSlug,
  readSlugSet,
  subscribeToMarks,
  tellPages,
  writeSlugSet,
} from './slugSets.ts'

export type LearnProgress = LearningProgress

const progressKey = 'learn:progress:v1'

export const loadLearnProgress = (): LearnProgress =>
  parseLearningProgress(storedText(progressKey) ?? '') ?? emptyProgress

function store(progress: LearnProgress): void {
  storeLocally(progressKey, progress)
  tellPages()
}

let latest: { text: string | null; progress: LearnProgress } | undefined

function current(): LearnProgress {
  const text = storedText(progressKey)
  if (latest?.text !== text) latest = { text, progress: loadLearnProgress() }
  return latest!.progress
}

export const useLearnProgress = (): LearnProgress => useSyncExternalStore(subscribeToMarks, current)

/** Records an article as read on this device, and gives what the reader earned by it. */
export function recordArticleRead(
  article: { slug: string; level?: string },
  collections: readonly { slug: string; articleSlugs: readonly string[] }[],
): Pick<ArticleRead, 'awardedXp' | 'newMilestones' | 'streak'> {
  const before = { progress: loadLearnProgress(), read: readSlugSet(completedKey) }
  const context = { collections, now: new Date().toISOString(), today: localToday() }
  const { progress, read, ...earned } = awardArticleRead(before, article, context)
  writeSlugSet(completedKey, read)
  store(progress)
  return earned
}

/** Takes a read back. What it earned stays, and is not earned again. */
export function withdrawArticleRead(slug: string): void {
  const progress = loadLearnProgress()
  const entry = progress.articles[slug]
  markSlug(completedKey, slug, false)
  if (!entry) return
  const revoked = new Date().toISOString()
  store({ ...progress, articles: { ...progress.articles, [slug]: { ...entry, revoked } } })
}

export function recordVisit(slug: string): void {
  store({ ...loadLearnProgress(), lastVisited: { slug, at: new Date().toISOString() } })
}

export const recordQuizResult = (quizId: string, percent: number): void =>
  store(awardQuiz(loadLearnProgress(), quizId, percent))

/** The articles that the record counts as read. */
export const readSlugs = ({ articles }: LearnProgress): Set<string> =>
  new Set(Object.keys(articles).filter((slug) => articles[slug]!.revoked === undefined))
