import { sum } from '#lib/number.ts'
import type { LearnArticleEntry, LearnCollectionEntry } from '../catalogue/articles.ts'
import type { CalculatorEntry } from '../catalogue/calculators.ts'
import type { LearnCurriculumEntry } from '../catalogue/courses.ts'
import type { GlossaryEntry } from '../catalogue/glossary.ts'
import type { Level } from '../catalogue/plan.ts'
import { learnHome } from '../frame/learnPlace.ts'

export const resultKinds = [
  { value: 'article', label: 'Articles' },
  { value: 'collection', label: 'Collections' },
  { value: 'course', label: 'Courses' },
  { value: 'term', label: 'Glossary' },
  { value: 'calculator', label: 'Calculators' },
] as const

export type ResultKind = (typeof resultKinds)[number]['value']
export type ReadingStatus = 'saved' | 'completed' | 'unread'

export interface SearchEntry {
  kind: ResultKind
  slug: string
  title: string
  summary: string
  /** Where it opens. */
  path: string
  role?: string
  tags: string[]
  difficulty?: Level
  collectionSlug?: string
}

export interface SearchOptions {
  role?: string
  kinds?: readonly ResultKind[]
  status?: ReadingStatus
  collectionSlug?: string
  tag?: string
  difficulty?: Level
  slugSets?: { saved: ReadonlySet<string>; completed: ReadonlySet<string> }
}

interface Indexed {
  entry: SearchEntry
  title: string[]
  others: string[]
  /** What an article says. */
  text: ReadonlySet<string>
}

export type SearchIndex = readonly Indexed[]

interface Catalogues {
  articles: readonly LearnArticleEntry[]
  collections: readonly LearnCollectionEntry[]
  courses: readonly LearnCurriculumEntry[]
  terms: readonly GlossaryEntry[]
  calculators: readonly CalculatorEntry[]
  /** Of the articles, by their slugs; without it only what stands above them is searched. */
  texts?: ReadonlyMap<string, string>
}

const words = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

export const tokenize = (query: string): string[] => [...new Set(words(query))]

/** What is written "83(b)" is found as "83b" too, as most people type it. */
const wordsToFind = (text: string) => [
  ...words(text),
  ...words((text.match(/\d+\(\p{L}\)/gu) ?? []).join(' ').replace(/[()]/g, '')),
]

export function buildSearchIndex(catalogues: Catalogues): SearchIndex {
  const index = (entry: SearchEntry, more: string[] = [], text = ''): Indexed => ({
    text: new Set(wordsToFind(text)),
    entry,
    title: wordsToFind(entry.title),
    others: wordsToFind([entry.summary, ...entry.tags, ...more].join(' ')),
  })
  return [
    ...catalogues.articles.map(({ level, question, ...article }) =>
      index(
        {
          ...article,
          kind: 'article',
          path: `${learnHome}/article/${article.slug}`,
          difficulty: level,
        },
        [question],
        catalogues.texts?.get(article.slug),
      ),
    ),
    ...catalogues.collections.map((collection) =>
      index({
        ...collection,
        kind: 'collection',
        path: `${learnHome}/collection/${collection.slug}`,
        tags: [],
      }),
    ),
    ...catalogues.courses.map((course) =>
      index({
        ...course,
        kind: 'course',
        path: `${learnHome}/curriculum/${course.slug}`,
        tags: [],
      }),
    ),
    ...catalogues.terms.map(({ slug, term, short, aliases }) =>
      index({
        kind: 'term',
        slug,
        title: term,
        summary: short,
        path: `${learnHome}/glossary#term-${slug}`,
        tags: aliases ?? [],
      }),
    ),
    ...catalogues.calculators.map(({ slug, title, summary, role }) =>
      index({
        kind: 'calculator',
        slug,
        title,
        summary,
        role,
        path: `${learnHome}/calculator/${slug}`,
        tags: [],
      }),
    ),
  ]
}

/** Whether a word becomes another by one letter more, less or changed; by two in long words. */
function isNearly(word: string, token: string): boolean {
  const most = token.length > 7 ? 2 : 1
  if (token.length < 4 || Math.abs(word.length - token.length) > most) return false
  let row = Array.from({ length: word.length + 1 }, (_, i) => i)
  for (const [i, letter] of [...token].entries()) {
    const next = [i + 1]
    for (let j = 1; j <= word.length; j++) {
      const changed = row[j - 1]! + (word[j - 1] === letter ? 0 : 1)
      next.push(Math.min(changed, row[j]! + 1, next[j - 1]! + 1))
    }
    row = next
  }
  return row.at(-1)! <= most
}

/** For words that nothing holds as they were typed. */
function scoreOfNearly({ title, others, text }: Indexed, tokens: readonly string[]): number {
  const scores = tokens.map((token) => {
    const fits = (word: string) => word.startsWith(token) || isNearly(word, token)
    return title.some(fits) ? 4 : others.some(fits) ? 2 : [...text].some(fits) ? 1 : 0
  })
  return scores.every(Boolean) ? sum(scores) : 0
}

/** A word that is there counts for more than one that only begins so, and a title for more than the rest. */
function scoreOf({ title, others, text }: Indexed, tokens: readonly string[]): number {
  let score = 0
  for (const token of tokens) {
    const best = Math.max(
      title.includes(token) ? 10 : 0,
      title.some((word) => word.startsWith(token)) ? 6 : 0,
      others.includes(token) ? 3 : 0,
      others.some((word) => word.startsWith(token)) ? 1 : 0,
      text.has(token) ? 0.5 : 0,
    )
    if (best === 0) return 0
    score += best
  }
  return score + (title.join(' ').startsWith(tokens.join(' ')) ? 5 : 0)
}

function isWanted(entry: SearchEntry, options: SearchOptions): boolean {
  const { role, kinds, status, collectionSlug, tag, difficulty, slugSets } = options
  const isRead = slugSets?.completed.has(entry.slug) ?? false
  const hasStatus = { saved: slugSets?.saved.has(entry.slug), completed: isRead, unread: !isRead }
  return (
    (!role || entry.role === role) &&
    (!kinds?.length || kinds.includes(entry.kind)) &&
    (!status || (entry.kind === 'article' && Boolean(hasStatus[status]))) &&
    (!collectionSlug || entry.collectionSlug === collectionSlug) &&
    (!tag || entry.tags.includes(tag)) &&
    (!difficulty || entry.difficulty === difficulty)
  )
}

/** Everything that holds all the words, the best first. Filters alone list all that passes them. */
export function search(index: SearchIndex, query: string, options: SearchOptions): SearchEntry[] {
  const tokens = tokenize(query)
  const { slugSets: _, ...filters } = options
  const isFiltered = Object.values(filters).some((filter) => filter?.length)
  if (tokens.length === 0 && !isFiltered) return []
  const wanted = index.filter(({ entry }) => isWanted(entry, options))
  const best = (score: typeof scoreOf) =>
    wanted
      .map((indexed) => ({ entry: indexed.entry, score: score(indexed, tokens) }))
      .filter((found) => found.score > 0 || tokens.length === 0)
      .sort((a, b) => b.score - a.score)
      .map(({ entry }) => entry)
  const found = best(scoreOf)
  return found.length > 0 ? found : best(scoreOfNearly)
}

/** A text cut into what the search found and what stands between; joined, it is the text again. */
export function highlightSegments(
  text: string,
  tokens: readonly string[],
): { text: string; isMatch: boolean }[] {
  const segments: { text: string; isMatch: boolean }[] = []
  let between = 0
  for (const { 0: word, index } of text.matchAll(/[\p{L}\p{N}]+/gu)) {
    const token = tokens
      .filter((one) => word.toLowerCase().startsWith(one))
      .sort((a, b) => b.length - a.length)[0]
    if (!token) continue
    if (index > between) segments.push({ text: text.slice(between, index), isMatch: false })
    between = index + token.length
    segments.push({ text: text.slice(index, between), isMatch: true })
  }
  if (between < text.length) segments.push({ text: text.slice(between), isMatch: false })
  return segments
}
