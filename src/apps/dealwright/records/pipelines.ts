/*
 * Sets out how the pipelines, stages and sources of a workspace are read, all by position, and
 * passes what changes pipelines to functions of the database. The writes go through `write`, which
 * is told the tables they touch; the stages are among them as well as the pipelines.
 */
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export const pipelines = defineRecords({
  table: 'dealwright_pipelines',
  key: 'dealwright-pipelines',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  isKept: true,
})

export const stages = defineRecords({
  table: 'dealwright_stages',
  key: 'dealwright-stages',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  isKept: true,
})

export const sources = defineRecords({
  table: 'dealwright_sources',
  key: 'dealwright-sources',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  isKept: true,
})

/**
 * Shared by the three writes below. `beginPipelines` adds the settings, since it can change the
 * currency kept there.
 */
const changes = ['dealwright_pipelines', 'dealwright_stages'] as const

/** Makes the first pipeline of a workspace, and takes its currency from the company as long as there is no deal. */
export const beginPipelines = (workspaceId: string, { isSilent = false } = {}) =>
  write({
    run: () => callDatabase('dealwright_begin', { p_workspace_id: workspaceId }),
    changes: [...changes, 'dealwright_settings'],
    ...(isSilent && { failure: false }),
  })

export const createPipeline = (workspaceId: string, name: string) =>
  write({
    run: () =>
      callDatabase('dealwright_create_pipeline', { p_workspace_id: workspaceId, p_name: name }),
    changes,
  })

export const deletePipeline = (id: string) =>
  write({
    run: () => callDatabase('dealwright_delete_pipeline', { p_pipeline_id: id }),
    changes,
    success: 'Pipeline deleted',
  })
