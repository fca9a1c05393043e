/*
 * Filters three lists by one lowercased query and gives back a short excerpt of each.
 * `searchDealFlow` names the texts that count for a kind of record, and `first` does the matching
 * and the cutting.
 */
import type { FundCompany, FundContact, FundDeal } from '../records/records.ts'

/**
 * Stops as soon as `most` items are found, so the rest of a long list goes unread. A missing text
 * never matches. `query` must already be lowercase, since only the item's texts are lowered here.
 */
function first<Item>(
  items: readonly Item[],
  most: number,
  textsOf: (item: Item) => readonly (string | undefined)[],
  query: string,
): Item[] {
  const found: Item[] = []
  for (const item of items) {
    if (found.length === most) break
    if (textsOf(item).some((text) => text?.toLowerCase().includes(query))) found.push(item)
  }
  return found
}

/** The first deals, companies and people with these words in their names, in the order of their lists. */
export function searchDealFlow(
  words: string,
  lists: {
    deals: readonly FundDeal[]
    companies: readonly FundCompany[]
    people: readonly FundContact[]
  },
) {
  // The words stay one phrase: "acme seed" has to stand in a single text, not be spread over title
  // and company name.
  const query = words.toLowerCase()
  return {
    deals: first(lists.deals, 8, ({ title, companyName }) => [title, companyName], query),
    companies: first(lists.companies, 6, ({ name, sector }) => [name, sector], query),
    people: first(lists.people, 6, ({ name, companyName }) => [name, companyName], query),
  }
}
