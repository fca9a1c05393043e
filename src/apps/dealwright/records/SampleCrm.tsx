/*
 * Provides the same context as a real workspace, but filled with sample rows and without a
 * workspace id. The rows pass through useCrmOf, so the pages beneath work on them as on any
 * others.
 */
import type { ReactNode } from 'react'
import { useSampleRows } from '#core/live/sampleRows.ts'
import { usualSettings } from '#lib/deals/dealSettings.ts'
import { CrmContext } from './crm.ts'
import { activityRows, contactRows, dealRows } from './rows.ts'
import {
  sampleActivities,
  sampleContacts,
  sampleDeals,
  samplePipeline,
  sampleStages,
} from './samples.ts'
import { useCrmOf } from './useCrmOf.ts'

/**
 * Queries that are done from the start, so nothing waits for loading. Outside the component, they
 * stay the same objects on every render.
 */
const ready = { data: true, error: null, refetch: () => undefined }
const pipelines = [samplePipeline]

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
    rates: undefined,
    zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  })
  return <CrmContext value={crm}>{children}</CrmContext>
}
