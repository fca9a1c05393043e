import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Cells } from '#lib/databases/model.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'

export interface EnrichmentRequest {
  rowIds: readonly string[]
  propertyId: string
  provider: string
  inputs: readonly string[]
  instructions: string
}

export interface EnrichmentProgress {
  runId: string
  total: number
  waiting: number
  completed: number
  failed: number
  credits: number
  cost: number
  /** What most failed jobs failed for. */
  reason: string
}

const jobsOf = (databaseId: string | undefined) =>
  tableQuery({
    key: ['enrichment-jobs', databaseId ?? null],
    tables: ['enrichment_jobs'],
    enabled: Boolean(databaseId),
    read: async (signal) => {
      const found = supabase
        .from('enrichment_jobs')
        .select()
        .eq('database_id', databaseId!)
        .order('created_at', { ascending: false })
        .limit(100)
      return dataOf(await found.abortSignal(signal)) ?? []
    },
  })

async function readProgress(runId: string): Promise<EnrichmentProgress> {
  const found = readObject(await callDatabase('enrichment_progress', { p_run_id: runId }))
  const count = (key: string) => readNumber(found[key], 0)
  return {
    runId,
    total: count('total'),
    waiting: count('waiting'),
    completed: count('completed'),
    failed: count('failed'),
    credits: count('credits'),
    cost: count('cost_usd'),
    reason: readText(found.reason, ''),
  }
}

/** What a run wrote, by row. */
export async function readWritten(runId: string): Promise<ReadonlyMap<string, Cells>> {
  const jobs = await readAll((from, to) =>
    supabase
      .from('enrichment_jobs')
      .select('id, row_id, property_id, written')
      .eq('run_id', runId)
      .eq('status', 'completed')
      .order('id')
      .range(from, to),
  )
  return new Map(jobs.map((job) => [job.row_id, { [job.property_id]: job.written }]))
}

const pause = (time: number) => new Promise((done) => setTimeout(done, time))

const isActive = ({ status }: { status: string }) => status === 'pending' || status === 'running'

/** A tab's enrichment: it goes on in the backend when the window is closed. */
export function useEnrichmentJobs(databaseId: string | undefined) {
  const [isProcessing, setProcessing] = useState(false)
  const [progress, setProgress] = useState<EnrichmentProgress>()
  const wasStopped = useRef(false)
  const query = useQuery({ ...jobsOf(databaseId), refetchInterval: isProcessing ? 2000 : false })
  const jobs = query.data ?? []

  /** Follows a run to its end. */
  async function follow(runId: string): Promise<EnrichmentProgress> {
    for (;;) {
      const now = await readProgress(runId)
      setProgress(now)
      if (now.waiting === 0) return now
      await pause(1000)
    }
  }

  async function processEnrichment(request: EnrichmentRequest): Promise<EnrichmentProgress> {
    setProcessing(true)
    wasStopped.current = false
    try {
      const { data } = await supabase.auth.getSession()
      if (!data.session) throw new Error('Not authenticated')
      const started = await callFunction('gridmere-enrichment-process', {
        databaseId: databaseId ?? '',
        ...request,
        rowIds: [...request.rowIds],
        inputs: [...request.inputs],
      })
      if (started.count === 0) throw new Error('These cells are being enriched already.')
      const end = await follow(started.runId)
      if (end.completed === 0 && !wasStopped.current) {
        throw new Error(end.reason || 'No row could be enriched.')
      }
      toast.success(`Enriched ${end.completed} rows`, {
        description: end.failed ? `${plural(end.failed, 'row')} failed: ${end.reason}` : undefined,
      })
      return end
    } catch (error) {
      console.error('Failed to process enrichment:', error)
      toast.error('Failed to process enrichment')
      throw error
    } finally {
      setProcessing(false)
      void refreshTables(['enrichment_jobs'])
    }
  }

  const logged = (failure: string) => (error: unknown) => {
    console.error(`${failure}:`, error)
    throw error
  }

  return {
    jobs,
    isLoading: query.isLoading,
    isProcessing,
    progress,
    activeJobsCount: jobs.filter(isActive).length,
    getRowJobs: (rowId: string) => jobs.filter(({ row_id }) => row_id === rowId),
    getPropertyJobs: (id: string) => jobs.filter(({ property_id }) => property_id === id),
    processEnrichment,
    /** What is being worked on ends; the rest is never begun. */
    stop: (runId: string) => {
      wasStopped.current = true
      const failure = 'Failed to stop the enrichment'
      return write({
        run: async () => {
          const waiting = supabase.from('enrichment_jobs').delete().eq('run_id', runId)
          dataOf(await waiting.eq('status', 'pending'))
        },
        changes: ['enrichment_jobs'],
        failure,
      })
    },
    cancelJob: (id: string) =>
      write({
        run: async () => {
          const waiting = supabase.from('enrichment_jobs').delete().eq('id', id)
          dataOf(await waiting.eq('status', 'pending'))
        },
        changes: ['enrichment_jobs'],
        failure: 'Failed to cancel job',
      }).catch(logged('Failed to cancel job')),
    retryJob: (id: string) =>
      write({
        run: async () => {
          const again = supabase
            .from('enrichment_jobs')
            .update({
              status: 'pending',
              error_message: null,
              started_at: null,
              completed_at: null,
            })
            .eq('id', id)
            .eq('status', 'failed')
          dataOf(await again.select('id').single())
        },
        changes: ['enrichment_jobs'],
        success: 'Job queued for retry',
        failure: 'Failed to retry job',
      }).catch(logged('Failed to retry job')),
  }
}
