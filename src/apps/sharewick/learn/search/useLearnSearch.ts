import { useEffect, useMemo, useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { useSettled } from '#core/ui/useSettled.ts'
import { readList } from '#lib/read.ts'
import { LEARN_ARTICLES, LEARN_COLLECTIONS } from '../catalogue/articles.ts'
import { CALCULATORS } from '../catalogue/calculators.ts'
import { LEARN_CURRICULA } from '../catalogue/courses.ts'
import { GLOSSARY } from '../catalogue/glossary.ts'
import { forgetStored, storeLocally } from '../progress/learnStorage.ts'
import { completedKey, savedKey, useSlugSet } from '../progress/slugSets.ts'
import { buildSearchIndex, type SearchOptions, search } from './searchIndex.ts'

const recentsKey = 'learn:searches:v1'
const mostRecents = 6

const catalogues = {
  articles: LEARN_ARTICLES,
  collections: LEARN_COLLECTIONS,
  courses: LEARN_CURRICULA,
  terms: GLOSSARY,
  calculators: CALCULATORS,
}

export function useLearnSearch(
  filters: Omit<SearchOptions, 'slugSets'> = {},
  delay = 120,
  startWith = '',
) {
  const [query, setQuery] = useState(startWith)
  const debounced = useSettled(query, delay)
  const savedSlugs = useSlugSet(savedKey)
  const completedSlugs = useSlugSet(completedKey)
  const [recents, setRecents] = useState(() =>
    readList(readStored(recentsKey)).filter((text) => typeof text === 'string'),
  )
  const [index, setIndex] = useState(() => buildSearchIndex(catalogues))
  useEffect(() => {
    let isGone = false
    // Without them, the search still knows every title and summary.
    import('./articleTexts.ts').then(
      ({ articleTexts: texts }) => isGone || setIndex(buildSearchIndex({ ...catalogues, texts })),
      () => {},
    )
    return () => {
      isGone = true
    }
  }, [])

  const { role, status, collectionSlug, tag, difficulty } = filters
  const kinds = filters.kinds?.join(',') ?? ''
  const results = useMemo(
    () =>
      search(index, debounced, {
        role,
        status,
        collectionSlug,
        tag,
        difficulty,
        kinds: kinds.split(',').filter(Boolean) as SearchOptions['kinds'],
        slugSets: { saved: savedSlugs, completed: completedSlugs },
      }),
    [
      index,
      debounced,
      role,
      status,
      collectionSlug,
      tag,
      difficulty,
      kinds,
      savedSlugs,
      completedSlugs,
    ],
  )

  const keepRecents = (next: string[]) => {
    setRecents(next)
    storeLocally(recentsKey, next)
  }
  return {
    query,
    setQuery,
    debounced,
    results,
    recents,
    pushRecent: (text: string) => {
      const typed = text.trim()
      if (typed) {
        keepRecents([typed, ...recents.filter((recent) => recent !== typed)].slice(0, mostRecents))
      }
    },
    clearRecents: () => {
      setRecents([])
      forgetStored(recentsKey)
    },
    savedSlugs,
    completedSlugs,
  }
}
