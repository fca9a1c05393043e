import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { agreementFor } from './agreementFor.ts'
import type { BulkRoles } from './OtherSigners.tsx'
import type { BulkRecipient } from './recipients.ts'

export interface BulkSendProgress {
  total: number
  completed: number
  failed: number
  /** "address: reason", one for each who was not reached. */
  errors: string[]
  jobId?: string
}

interface BulkSending {
  recipients: readonly BulkRecipient[]
  templateId: string
  message: string
  roles: BulkRoles
}

const jobRecipients = (jobId: string | undefined) =>
  tableQuery<Row<'inkseal_bulk_recipients'>[]>({
    key: ['inkseal-bulk-recipients', jobId ?? null],
    tables: ['inkseal_bulk_recipients'],
    enabled: Boolean(jobId),
    read: async (signal) =>
      dataOf(
        await supabase
          .from('inkseal_bulk_recipients')
          .select()
          .eq('job_id', jobId ?? '')
          .order('position')
          .abortSignal(signal),
      ) ?? [],
  })

/** Sends one template to many. The server does it, whether this window stays open or not. */
export function useBulkSend() {
  const { user } = useAuth()
  const [job, setJob] = useState<{ id?: string; total: number }>()
  useLiveRows(['inkseal_bulk_recipients'], 'job_id', job?.id)
  const { data } = useQuery({
    ...jobRecipients(job?.id),
    // Also where live changes don't arrive.
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') === false ? false : 2000,
  })

  const recipients = useMemo(
    () =>
      (data ?? []).map(
        ({ id, name, email, status, error }): BulkRecipient => ({
          id,
          name,
          email,
          status: status as BulkRecipient['status'],
          error: error ?? undefined,
        }),
      ),
    [data],
  )
  const failed = recipients.filter(({ status }) => status === 'failed')
  const progress: BulkSendProgress = {
    total: job?.total ?? 0,
    completed: recipients.filter(({ status }) => status === 'sent').length,
    failed: failed.length,
    errors: failed.map(({ email, error }) => `${email}: ${error}`),
    jobId: job?.id,
  }
  const isRunning = job !== undefined && progress.completed + progress.failed < progress.total

  const start = async (sending: BulkSending, workspaceId: string) => {
    if (!user) throw new BackendError('unauthorized', 'Not authenticated')
    const total = sending.recipients.length
    setJob({ total })
    try {
      const template = dataOf(
        await supabase
          .from('inkseal_templates')
          .select(
            'id, name, file_url, file_name, file_size, page_count, fields_config, signer_roles',
          )
          .eq('id', sending.templateId)
          .single(),
      )
      if (!template?.file_url) {
        throw new BackendError('invalid', 'The selected template has no document file')
      }
      const id = await write({
        run: () =>
          callDatabase('inkseal_start_bulk', {
            p_job: {
              workspace_id: workspaceId,
              template_id: template.id,
              template_name: template.name,
              message: sending.message,
            },
            p_recipients: sending.recipients.map((recipient) =>
              agreementFor(template, recipient, sending),
            ) as unknown as Json,
          }),
        changes: ['inkseal_documents', 'inkseal_bulk_jobs', 'inkseal_templates'],
        failure: false,
      })
      setJob({ id, total })
    } catch (error) {
      setJob(undefined)
      throw error
    }
  }
  return { isRunning, progress, recipients, start, reset: () => setJob(undefined) }
}
