import { type ReactNode, useState } from 'react'
import {
  changedRow,
  inverseOf,
  type KeptChange,
  type KeptRow,
  stepsOf,
} from '#core/live/keptChange.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { usualSettings } from '#lib/deals/dealSettings.ts'
import { type ChangingRows, CrmContext } from './crm.ts'
import { activityRows, contactRows, dealRows } from './rows.ts'
import {
  sampleActivities,
  sampleContacts,
  sampleDeals,
  samplePipeline,
  sampleStages,
} from './samples.ts'
import { useCrmOf } from './useCrmOf.ts'

/** Rows that live as long as the page, changed like those of a kept list. */
function useSampleRows<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  first: readonly Row[],
): ChangingRows<Row> {
  const [rows, setRows] = useState(first)
  const apply = (change: KeptChange<Row>) =>
    setRows((before) => {
      const known = new Map(before.map((row) => [row.id, row]))
      for (const id of stepsOf(change).keys()) {
        const row = changedRow(known.get(id), id, change, kind)
        if (row) known.set(id, row)
        else known.delete(id)
      }
      return [...known.values()].sort(kind.order)
    })
  return {
    rows,
    change(change) {
      const back = inverseOf(change, (id) => rows.find((row) => row.id === id), kind)
      apply(change)
      return { undo: () => apply(back) }
    },
  }
}

const ready = { data: true, error: null, refetch: () => undefined }
const pipelines = [samplePipeline]
const noRates = {}

/** For whoever has no account yet: everything can be tried, and nothing is kept. */
export function SampleCrm({ children }: { children: ReactNode }) {
  const crm = useCrmOf({
    workspaceId: undefined,
    userId: '',
    canEdit: true,
    canManage: false,
    query: ready,
    activityQuery: ready,
    pipelines,
    allStages: sampleStages,
    deals: useSampleRows(dealRows, sampleDeals),
    contacts: useSampleRows(contactRows, sampleContacts),
    activities: useSampleRows(activityRows, sampleActivities),
    settings: usualSettings,
    rates: noRates,
    zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  })
  return <CrmContext value={crm}>{children}</CrmContext>
}
