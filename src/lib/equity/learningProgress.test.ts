import { expect, it } from 'vitest'
import {
  curriculumProgress,
  emptyProgress,
  parseLearningProgress,
  recordArticleRead,
} from './learningProgress.ts'

const collections = [{ slug: 'basics', articleSlugs: ['a', 'b'] }]
const on = (today: string) => ({ collections, today, now: `${today}T10:00:00Z` })

it('awards an article once, with the milestones that it completes', () => {
  const first = recordArticleRead(
    { progress: emptyProgress, read: new Set() },
    { slug: 'a' },
    on('2027-02-28'),
  )
  expect(first).toMatchObject({ awardedXp: 30, newMilestones: ['first-article'] })
  const again = recordArticleRead(first, { slug: 'a' }, on('2027-03-01'))
  expect(again).toMatchObject({ awardedXp: 0, newMilestones: [], streak: { current: 1 } })
  const second = recordArticleRead(again, { slug: 'b', level: 'advanced' }, on('2027-03-01'))
  expect(second).toMatchObject({
    awardedXp: 70,
    newMilestones: ['collection:basics'],
    streak: { current: 2, best: 2 },
    progress: { xp: 100 },
  })
  const later = recordArticleRead(second, { slug: 'c' }, on('2027-03-05'))
  expect(later.streak).toMatchObject({ current: 1, best: 2 })
  expect(curriculumProgress(['a', 'x', 'b'], later.read)).toMatchObject({
    done: 2,
    complete: false,
    nextLessonSlug: 'x',
  })
})

it('reads what is well formed in a stored record', () => {
  const stored = {
    v: 1,
    xp: -5,
    articles: { a: 3, b: { at: 'x', revoked: 1 } },
    milestones: { m: 1 },
  }
  expect(parseLearningProgress(JSON.stringify(stored))).toEqual({
    ...emptyProgress,
    articles: { b: { at: 'x', xp: 0 } },
  })
  expect(['{', '[]', '{"v":2}'].map(parseLearningProgress)).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})
