import { useMemo } from 'react'
import type { TagColumn } from '#lib/ledger/journal.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import {
  dimensionColumns,
  dimensionsOf,
  type TaggedKind,
} from '../ledger/policy/accountingPolicy.ts'

export interface DimensionTag {
  column: TagColumn
  /** As the company calls it: "Department" for a class. */
  label: string
  isRequired: boolean
}

/** What a company tags entries or documents of a kind with. */
export function useTags(kind: TaggedKind): readonly DimensionTag[] {
  const settings = useActiveCompany()?.settings
  return useMemo(
    () =>
      dimensionsOf(settings)
        .filter(({ enabled }) => enabled)
        .map(({ key, label, required_on }) => ({
          column: dimensionColumns[key],
          label,
          isRequired: required_on.includes(kind),
        })),
    [settings, kind],
  )
}
