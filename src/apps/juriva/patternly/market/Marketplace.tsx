/*
 * Browses the marketplace by search text, category, language, law and order, or shows a single
 * listing when the tab is given a detail. The choices live in local state, are turned into one
 * filter object, and that object drives the query whose rows become cards. Opening a card calls
 * onShow with its id, which is meant to come back as detail; going back calls onShow with an empty
 * one. Opening an installed copy goes through onOpen instead.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchX } from 'lucide-react'
import { useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { cardGrid } from '../library/TemplateList.tsx'
import { categoryOptions, jurisdictionOptions, languageOptions } from '../parts/choices.ts'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { type MarketOrder, marketplace } from '../records/market.ts'
import { ListingPage } from './ListingPage.tsx'
import { MarketCard } from './MarketCard.tsx'

/**
 * The selects need a real value for the choice of no filter, so the word any stands for it in the
 * state and in the first option of each list.
 */
const any = (label: string) => ({ value: 'any', label })
/**
 * Turns that word back into undefined before it reaches the query, so marketplace never sees it as
 * a category, language or jurisdiction.
 */
const chosen = (value: string) => (value === 'any' ? undefined : value)

/** Templates of other workspaces, and the standard ones. */
export default function Marketplace({ detail, onShow, onOpen }: LibraryTabProps) {
  const { workspaceId } = usePatternly()
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('any')
  const [language, setLanguage] = useState('any')
  const [place, setPlace] = useState('any')
  // Unlike the three filters, an order is always set, so it is passed on without going through
  // chosen.
  const [order, setOrder] = useState<MarketOrder>('newest')
  // The field shows search while the filters use settled, so keystrokes don't change the query
  // until the text has settled.
  const settled = useSettled(search)
  // The object stays the same between renders until one of the listed values changes. A new filter
  // has to be added to the dependencies too, or its changes would go unnoticed.
  const filters = useMemo(
    () => ({
      search: settled,
      category: chosen(category),
      language: chosen(language),
      jurisdiction: chosen(place),
      order,
      limit: 200,
    }),
    [settled, category, language, place, order],
  )
  // Keeps the previous rows on screen while those for changed filters are loading; otherwise each
  // change would drop the list back to its loading state.
  const query = useQuery({ ...marketplace(workspaceId, filters), placeholderData: (last) => last })
  // Stands after all hooks, so that switching between list and detail doesn't change their order.
  // The filters are held in this component, so they are still set on the way back as long as it
  // stays mounted.
  if (detail) return <ListingPage id={detail} onBack={() => onShow('')} onOpen={onOpen} />
  return (
    <>
      <Toolbar>
        <SearchField label="Search the marketplace" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Category"
          className="w-48"
          value={category}
          onValueChange={setCategory}
          options={[any('All categories'), ...categoryOptions]}
        />
        <Select
          aria-label="Language"
          className="w-36"
          value={language}
          onValueChange={setLanguage}
          options={[any('All languages'), ...languageOptions]}
        />
        <Select
          aria-label="Law of"
          className="w-40"
          value={place}
          onValueChange={setPlace}
          options={[any('Any law'), ...jurisdictionOptions]}
        />
        <Select
          aria-label="Order"
          className="ml-auto w-40"
          value={order}
          onValueChange={setOrder}
          options={[
            { value: 'newest', label: 'Newest first' },
            { value: 'trending', label: 'Trending' },
            { value: 'rating', label: 'Best rated' },
            { value: 'installs', label: 'Most installed' },
          ]}
        />
      </Toolbar>
      <QueryView
        query={query}
        failure="The marketplace could not be loaded."
        empty={
          <EmptyState
            icon={SearchX}
            title="No templates found"
            description="Try fewer words, or another language."
          />
        }
      >
        {(rows) => (
          <ul className={cardGrid}>
            {rows.map((row) => (
              <li key={row.template_id}>
                <MarketCard row={row} onOpen={() => onShow(row.template_id)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}
