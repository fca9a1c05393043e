/*
 * Narrows the catalogue of ready tests by category and search text and hands what is left to the
 * grid. The catalogue is a constant in memory, so the filter simply runs at each drawing and
 * nothing is fetched.
 */
import { useState } from 'react'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch, plural } from '#lib/text.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { ReadyTestGrid } from './ReadyTestGrid.tsx'
import { type MarketCategory, marketCategories, readyTests } from './readyTests.ts'

/**
 * Object.entries types its keys as plain strings, so the cast gives them back their category type.
 * The value “all” is no category and has to be handled apart in the filter.
 */
const options = [
  { value: 'all' as const, label: 'All' },
  ...Object.entries(marketCategories).map(([value, label]) => ({
    value: value as MarketCategory,
    label,
  })),
]

/** The whole catalogue by what it tests. It has no ratings, since nobody has given any. */
export default function AssessmentMarketplace() {
  const [category, setCategory] = useState<MarketCategory | 'all'>('all')
  const [search, setSearch] = useState('')
  // A test must meet both conditions. Its tags are searched too, so it can match by a word that
  // its title and description lack.
  const tests = readyTests.filter(
    (test) =>
      (category === 'all' || test.market === category) &&
      matchesSearch(search, [test.title, test.description, ...test.tags]),
  )
  return (
    <>
      <Toolbar>
        <SearchField label="Search the catalogue" value={search} onValueChange={setSearch} />
        <FilterChips
          label="Category"
          options={options}
          value={category}
          onValueChange={setCategory}
        />
      </Toolbar>
      <p className="text-muted-foreground">
        {plural(tests.length, 'test')}, free and yours to change. Look at every question before you
        use one.
      </p>
      <ReadyTestGrid tests={tests} isMarket />
    </>
  )
}
