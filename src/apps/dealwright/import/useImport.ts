/*
 * Turns the records of a file into a plan and, on request, stores the planned rows. Both steps go
 * through planOf, which weighs the records against one memoised snapshot of the CRM. The stage
 * choices in stageOf are part of that snapshot, so changing one changes the next plan. While run
 * is storing, progress holds the count so far; otherwise it is undefined.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { logAction } from '../records/auditLog.ts'
import { useCrm } from '../records/crm.ts'
import { sources } from '../records/pipelines.ts'
import type { ImportEntity } from './importFields.ts'
import {
  type ImportPlan,
  type Known,
  planActivities,
  planContacts,
  planDeals,
} from './planImport.ts'

export type Records = readonly TableRecord<TableField>[]

/**
 * The cast gives up the row type of each planner, so the compiler no longer checks that a planner
 * fits its store. The keys here and in run must be kept in step by hand.
 */
const planners = {
  contacts: planContacts,
  deals: planDeals,
  activities: planActivities,
} as unknown as Record<ImportEntity, (records: Records, known: Known) => ImportPlan<never>>

/** Brings in the rows of a file: what will become of them, and how far it is. */
export function useImport() {
  const crm = useCrm()
  const { contacts, deals, stages, settings, zone, workspaceId } = crm
  const people = useColleagues()
  const { data: knownSources = [] } = useQuery(sources.list(workspaceId))
  const [stageOf, setStageOf] = useState<Readonly<Record<string, string>>>({})
  const [progress, setProgress] = useState<{ done: number; of: number }>()
  const known = useMemo(
    (): Known => ({
      contacts,
      deals,
      stages,
      sources: knownSources,
      people,
      currency: settings.currency,
      zone,
      stageOf,
    }),
    [contacts, deals, stages, knownSources, people, settings.currency, zone, stageOf],
  )
  const planOf = (entity: ImportEntity, records: Records) => planners[entity](records, known)

  const run = async (entity: ImportEntity, records: Records, fileName: string) => {
    // Plans anew instead of taking a finished plan, so the rows follow the stage choices of the
    // current render.
    const { rows } = planOf(entity, records)
    const store = {
      contacts: crm.importContacts,
      deals: crm.importDeals,
      activities: crm.importActivities,
    }[entity]
    try {
      const result = await store(rows, (done) => setProgress({ done, of: rows.length }))
      // An import that added nothing leaves no log entry. The entry isn't awaited, so the result
      // doesn't wait for it.
      if (workspaceId && result.added) {
        void logAction(workspaceId, 'imported', entity, fileName, { rows: result.added })
      }
      return result
    } finally {
      // Also runs when storing fails. The error still reaches the caller, but no stale progress
      // stays behind.
      setProgress(undefined)
    }
  }
  return { planOf, run, progress, stageOf, setStageOf, stages }
}
