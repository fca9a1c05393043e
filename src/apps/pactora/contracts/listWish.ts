/*
 * Turns the stored look of the contract list into a full one and then into the wish for the
 * database. readListLook mends what was stored, ContractList changes parts of it, and wishFor adds
 * the search text.
 */
import type { ListWish } from '#core/data/records.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import { readList, readObject, readOneOf, readText } from '#lib/read.ts'

/**
 * A missing key means no filter. The values are lists, but the filter bar sets one entry and
 * wishFor uses only the first.
 */
export interface ContractFilters {
  status?: string[]
  contract_type?: string[]
}

/** How somebody left the list on this device. */
export interface ContractListLook {
  filters: ContractFilters
  sort: Sort
  isArchive: boolean
  /** Until somebody chose, by the room that there is. */
  layout: 'table' | 'cards' | undefined
}

/**
 * The newest contracts come first until somebody sorts.
 */
export const usualSort: Sort = { column: 'created_at', direction: 'desc' }

/**
 * Drops entries that aren't text, so they can't end up in a filter.
 */
const readKeys = (stored: unknown) => readList(stored).filter((key) => typeof key === 'string')

/**
 * Each part falls back on its own, so a broken sort doesn't cost the filters. A filter without
 * usable keys is left out altogether, because ContractList takes any key for a narrowed list.
 */
export function readListLook(stored: unknown): ContractListLook {
  const { filters, sort, isArchive, layout } = readObject(stored)
  const { status, contract_type } = readObject(filters)
  const { column, direction } = readObject(sort)
  return {
    filters: {
      ...(readKeys(status).length > 0 && { status: readKeys(status) }),
      ...(readKeys(contract_type).length > 0 && { contract_type: readKeys(contract_type) }),
    },
    sort: {
      column: readText(column, usualSort.column),
      direction: readOneOf(direction, ['asc', 'desc'], usualSort.direction),
    },
    isArchive: isArchive === true,
    layout: layout === 'table' || layout === 'cards' ? layout : undefined,
  }
}

const searched = ['title', 'contract_number', 'counterparty', 'department', 'description']

/**
 * is_archived is always part of the wish, so current and archived contracts never mix. A status of
 * ['active'] becomes the plain value 'active'.
 */
export const wishFor = (
  { filters, sort, isArchive }: ContractListLook,
  search: string,
): ListWish => ({
  search: { text: search, columns: searched },
  only: {
    is_archived: isArchive,
    ...(filters.status?.[0] && { status: filters.status[0] }),
    ...(filters.contract_type?.[0] && { contract_type: filters.contract_type[0] }),
  },
  sort,
})
