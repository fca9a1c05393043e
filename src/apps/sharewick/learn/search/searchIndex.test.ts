import { expect, it } from 'vitest'
import { LEARN_ARTICLES, type LearnArticleEntry } from '../catalogue/articles.ts'
import { GLOSSARY } from '../catalogue/glossary.ts'
import { articleTexts } from './articleTexts.ts'
import { buildSearchIndex, highlightSegments, search } from './searchIndex.ts'

const article = (slug: string, title: string, more: Partial<LearnArticleEntry> = {}) =>
  ({ slug, title, summary: '', question: '', tags: [], level: 'beginner', ...more }) as never
const index = buildSearchIndex({
  articles: [
    article('carry', 'Who is paid when', { summary: 'About dilution' }),
    article('dilution', 'The math of dilution', { level: 'advanced' }),
  ],
  collections: [],
  courses: [],
  terms: GLOSSARY.filter(({ slug }) => slug === 'dilution'),
  calculators: [],
})
const find = (query: string, options = {}) =>
  search(index, query, options).map(({ kind, slug }) => `${kind} ${slug}`)

it('finds what holds every word, titles first', () => {
  expect(find('dilu')).toEqual(['term dilution', 'article dilution', 'article carry'])
  expect(find('dilution math')).toEqual(['article dilution'])
  expect(find('  ')).toEqual([])
})

it('finds what the articles say, and forgives a letter', () => {
  const texts = buildSearchIndex({
    articles: LEARN_ARTICLES,
    collections: [],
    courses: [],
    terms: [],
    calculators: [],
    texts: articleTexts,
  })
  const slugs = (query: string) => search(texts, query, {}).map(({ slug }) => slug)
  expect(slugs('3921')).toContain('iso-taxation-and-amt')
  expect(slugs('notary').length).toBeGreaterThan(0)
  expect(slugs('83b')).toEqual(expect.arrayContaining(slugs('83(b)').slice(0, 1)))
  expect(slugs('EMI').length).toBeGreaterThan(0)
  expect(slugs('ClassName const')).toEqual([])
  expect(find('diluton')).toEqual(['article dilution', 'term dilution', 'article carry'])
  expect(find('dxlxtxn')).toEqual([])
})

it('filters, with or without words', () => {
  const slugSets = { saved: new Set(['carry']), completed: new Set(['dilution']) }
  expect(find('', { status: 'saved', slugSets })).toEqual(['article carry'])
  expect(find('dilution', { status: 'unread', slugSets })).toEqual(['article carry'])
  expect(find('', { difficulty: 'advanced' })).toEqual(['article dilution'])
})

it('marks what was found and keeps the text whole', () => {
  const text = 'Anti-dilution, diluted'
  const segments = highlightSegments(text, ['dilut', 'dilution'])
  expect(segments.map((segment) => segment.text).join('')).toBe(text)
  expect(segments.filter(({ isMatch }) => isMatch).map((segment) => segment.text)).toEqual([
    'dilution',
    'dilut',
  ])
})
