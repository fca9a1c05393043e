import { ARTICLE_BODIES } from '../content/index.ts'
import { employeeCollections } from './employeeCollections.ts'
import { founderCollections } from './founderCollections.ts'
import { investorCollections } from './investorCollections.ts'
import type { PlannedArticle } from './plan.ts'
import type { LearnRole } from './roles.ts'

export interface LearnArticleEntry extends PlannedArticle {
  /** The collection that it is filed under. */
  collectionSlug: string
  role: LearnRole
  /** The day of the last revision. */
  updated: string
}

export interface LearnCollectionEntry {
  slug: string
  title: string
  summary: string
  role: LearnRole
  /** In reading order. */
  articleSlugs: string[]
}

const planned = [...founderCollections, ...employeeCollections, ...investorCollections]

/** All that the centre is to hold, written or not. */
export const plannedArticles: readonly LearnArticleEntry[] = planned.flatMap(
  ({ slug: collectionSlug, role, articles }) =>
    articles.map((article) => ({ updated: '2027-01-01', ...article, collectionSlug, role })),
)

/** The articles that are written. Nobody is shown a title with nothing behind it. */
export const LEARN_ARTICLES: readonly LearnArticleEntry[] = plannedArticles.filter(
  ({ slug }) => ARTICLE_BODIES[slug],
)

/** Those that explain what the law or the tax office of the United States asks for. */
const aboutUsPractice = new Set([
  'cap-table-diligence',
  'cap-table-diligence-readiness',
  'carried-interest-explained',
  'closing-the-round',
  'early-exercise-and-83b',
  'equity-admin-and-compliance',
  'financing-your-exercise',
  'founder-secondaries',
  'founder-vesting-and-83b',
  'information-and-inspection-rights',
  'ipos-and-direct-listings',
  'ipos-lockups-and-selling',
  'iso-taxation-and-amt',
  'iso-vs-nso-for-founders',
  'nso-and-rsu-taxation',
  'post-termination-windows',
  'qsbs-and-long-term-planning',
  'rsus-explained',
  'strike-prices-and-409a',
  'tender-offers-and-secondaries',
  'what-is-angel-investing',
  'when-to-exercise',
])

/** The country whose practice an article describes, where it holds for one only. */
export const countryOf = (articleSlug: string): string | undefined =>
  aboutUsPractice.has(articleSlug) ? 'the United States' : undefined

const articles = new Map(LEARN_ARTICLES.map((article) => [article.slug, article]))

export const getLearnArticle = (slug: string): LearnArticleEntry | undefined => articles.get(slug)

export const LEARN_COLLECTIONS: readonly LearnCollectionEntry[] = planned
  .map(({ articles: own, also = [], ...collection }) => ({
    ...collection,
    articleSlugs: [...own.map(({ slug }) => slug), ...also].filter((slug) => articles.has(slug)),
  }))
  .filter(({ articleSlugs }) => articleSlugs.length > 0)

export const getLearnCollection = (slug: string): LearnCollectionEntry | undefined =>
  LEARN_COLLECTIONS.find((collection) => collection.slug === slug)

/** The first collection that lists an article. */
export const collectionOf = (articleSlug: string): LearnCollectionEntry | undefined =>
  LEARN_COLLECTIONS.find(({ articleSlugs }) => articleSlugs.includes(articleSlug))
