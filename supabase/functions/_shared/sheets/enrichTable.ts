import { setTimeout as pause } from 'node:timers/promises'
import type { Json } from '#lib/database.generated.ts'
import { findProvider } from '#lib/databases/enrichmentProviders.ts'
import { cellOf } from '#lib/databases/model.ts'
import { cellText, readCell } from '#lib/databases/propertyTypes.ts'
import { packChange } from '#lib/databases/sheetChange.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { askProvider } from './askProvider.ts'

/** Jobs that are worked on at the same time. */
const places = 4
/** How often a row waits for a service that is busy, for up to three minutes in all. */
const mostWaits = 10
/** After this long the rest is left to a next piece of work, so that other tables get their turn. */
const budget = 40_000

type Service = ReturnType<typeof asService>
type Job = Awaited<ReturnType<typeof claim>>[number]

async function claim(db: Service, databaseId: string, count: number) {
  const data = dataOf(
    await db.rpc('claim_enrichment', {
      p_database_id: databaseId,
      p_count: count,
    }),
  )
  return data
}

/** Works on a table's waiting jobs, each written into its cell as soon as it is done. */
export async function enrichTable(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const databaseId = readText(readObject(payload).database_id, '')
  const end = Date.now() + budget
  const work = async () => {
    while (Date.now() < end) {
      const [job] = await claim(db, databaseId, 1)
      if (!job) return
      await run(db, host, job)
    }
  }
  await Promise.all(Array.from({ length: places }, work))
  if (Date.now() < end) return
  dataOf(
    await db.rpc('schedule_work', {
      p_kind: 'gridmere-enrichment',
      p_payload: { database_id: databaseId, lane: databaseId },
    }),
  )
}

const writtenMeanwhile = 'Somebody wrote in this cell meanwhile, and that stays.'

async function run(db: Service, host: FunctionHost, job: Job): Promise<void> {
  let cost = 0
  const provider = findProvider(job.source_type)
  const end = async (outcome: {
    status: string
    error_message?: string
    input_value?: string
    written?: Json
  }) => {
    const credits = outcome.status === 'completed' ? (provider?.creditsPerCall ?? 0) : 0
    const completed_at = new Date().toISOString()
    dataOf(
      await db
        .from('enrichment_jobs')
        .update({ ...outcome, credits, cost_usd: cost, completed_at })
        .eq('id', job.id),
    )
  }
  let input_value = ''
  try {
    if (!provider) throw new Error('There is no such provider.')
    const [{ data: row }, { data: columns }, { data: table }] = await Promise.all([
      db.from('database_rows').select().eq('id', job.row_id).maybeSingle(),
      db.from('database_properties').select().eq('database_id', job.database_id),
      db.from('databases').select('pages(workspace_id)').eq('id', job.database_id).maybeSingle(),
    ])
    const target = columns?.find(({ id }) => id === job.property_id)
    if (!row || !target) throw new Error('The row or its column was deleted.')

    const request = readObject(job.request)
    const now = cellOf(row, target.id) ?? null
    const before = 'before' in request ? (request.before ?? null) : now
    if (JSON.stringify(now) !== JSON.stringify(before)) throw new Error(writtenMeanwhile)
    const inputs = readList(request.inputs).flatMap((id) => {
      const column = columns?.find((each) => each.id === id)
      const value = column && cellText(column, cellOf(row, column.id))
      return value?.trim() ? { name: column!.name, value } : []
    })
    if (!inputs.length) throw new Error('The row has nothing to work from.')
    input_value = inputs.map(({ name, value }) => `${name}: ${value}`).join('\n')
    const found = await askProvider(host, {
      provider,
      input: input_value,
      values: inputs.map(({ value }) => value),
      instructions: readText(request.instructions, ''),
      target,
      payer: {
        userId: job.created_by ?? '',
        app: 'gridmere',
        workspaceId: readText(readObject(readObject(table).pages).workspace_id, ''),
      },
      onCost: (usd) => {
        cost += usd
      },
    })
    if (!found) throw new Error('Nothing certain was found.')
    const value = readCell(target, found)
    if (value === undefined || value === null) {
      throw new Error(`The column can't hold the answer: ${found.slice(0, 200)}`)
    }
    const packed = (cell: unknown) =>
      packChange({ cells: new Map([[row.id, { [target.id]: cell }]]) })
    const outcome = readObject(
      dataOf(
        await db.rpc('change_table', {
          p_database_id: job.database_id,
          p_change: packed(value),
          p_before: packed(before),
        }),
      ),
    )
    if (readList(outcome.gone).length > 0) throw new Error('The row or its column was deleted.')
    if (Object.keys(readObject(outcome.disputed)).length > 0) throw new Error(writtenMeanwhile)
    await end({ status: 'completed', input_value, written: value as Json })
  } catch (error) {
    // The budget may be held back by the rows beside it.
    const isPassing = error instanceof Refusal && /^(throttled|budget_too_low)$/.test(error.code)
    if (isPassing && (await waitInLine(db, job))) return
    const reason = readText(readObject(error).message, '') || String(error)
    const message = error instanceof Error ? error.message : reason
    await end({ status: 'failed', error_message: message, ...(input_value && { input_value }) })
    // Without a service or a budget the others would only fail one by one.
    if (error instanceof Refusal && [402, 503].includes(error.status))
      await failRest(db, job, message)
  }
}

/** Puts a job back until the service is less busy; false when it has waited often enough. */
async function waitInLine(db: Service, { id, request }: Job): Promise<boolean> {
  const asked = readObject(request)
  const waits = readNumber(asked.waits, 0) + 1
  if (waits > mostWaits) return false
  await pause(Math.min(2 ** waits, 20) * 1000)
  const { error } = await db
    .from('enrichment_jobs')
    .update({ status: 'pending', request: { ...asked, waits } as Json })
    .eq('id', id)
  if (error) throw error
  return true
}

async function failRest(db: Service, { run_id }: Job, error_message: string): Promise<void> {
  dataOf(
    await db
      .from('enrichment_jobs')
      .update({ status: 'failed', error_message, completed_at: new Date().toISOString() })
      .eq('run_id', run_id)
      .eq('status', 'pending'),
  )
}
