/*
 * Brings a company's Pipedrive into a workspace, part by part, within the time that one run of the
 * queue may take. Where the import stands is kept in the database: each round reads it, lets the
 * matching step fetch and translate one page, and hands the rows and the next place to a database
 * function. The steps go from pipelines through stages, contacts and deals to activities and
 * notes, since later records are linked through the ids that earlier ones were given here. If time
 * runs out, the rest is scheduled as new work.
 */
import { type JsonObject, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { openPipedrive, type Pipedrive } from './api.ts'
import {
  activityRow,
  contactRow,
  dealRow,
  linkOf,
  noteRow,
  type OutsideRow,
  pipelineRow,
  stageRow,
} from './records.ts'

/** After this long the queue goes on with something else, and then with the rest. */
const budget = 40_000

/**
 * What a step hands back. A null step in `next` ends the import.
 */
interface Part {
  kind?: 'pipeline' | 'stage' | 'contact' | 'deal' | 'activity'
  rows?: OutsideRow[]
  next: { step: string | null; place?: string; stats?: object }
}

/**
 * What a step works with. `place` is text that each step reads in its own way: a number for
 * contacts and deals, a list and a number for the last step. Empty means the beginning.
 */
interface Import {
  workspaceId: string
  place: string
  options: JsonObject
  pipedrive: Pipedrive
  /** What records that were brought over before are called here. */
  known: (kind: string, ids: readonly string[]) => Promise<Map<string, string>>
  /** Members by their mail address, who own what they own there. */
  members: () => Promise<Map<string, string>>
  /**
   * Takes the ids that stages have here, not those of Pipedrive.
   */
  pipelineOfStage: (ids: readonly string[]) => Promise<Map<string, string>>
}

/** One part of each step, and where the import stands after it. */
const steps: Record<string, (from: Import) => Promise<Part>> = {
  async setup({ pipedrive }) {
    const { rows } = await pipedrive.page('pipelines')
    return { kind: 'pipeline', rows: rows.map(pipelineRow), next: { step: 'stages' } }
  },

  async stages({ pipedrive, known, options }) {
    const { rows } = await pipedrive.page('stages')
    const pipelines = await known(
      'pipeline',
      rows.map((row) => linkOf(row.pipeline_id)),
    )
    // A stage whose pipeline wasn't brought over is left out, and so are its deals later on.
    const found = rows.flatMap((row) => {
      const pipelineId = pipelines.get(linkOf(row.pipeline_id))
      return pipelineId ? stageRow(row, pipelineId) : []
    })
    // Only an explicit false skips the contacts; a missing option brings them over.
    const step = options.contacts === false ? 'deals' : 'contacts'
    return { kind: 'stage', rows: found, next: { step } }
  },

  async contacts({ pipedrive, place }) {
    const { rows, next } = await pipedrive.page('persons', Number(place) || 0)
    return {
      kind: 'contact',
      rows: rows.map(contactRow).filter(({ values }) => values.name || values.email),
      next: next ? { step: 'contacts', place: String(next) } : { step: 'deals' },
    }
  },

  async deals({ pipedrive, place, known, members, pipelineOfStage, options }) {
    const start = Number(place) || 0
    const { rows, next } = await pipedrive.page('deals?status=all_not_deleted', start)
    // The total is asked for with the first page only. If that fails, the deals come in all the
    // same and no total is reported.
    const total = start
      ? undefined
      : (await pipedrive.one('deals/summary').catch((): JsonObject => ({}))).total_count
    const stageIds = await known(
      'stage',
      rows.map(({ stage_id }) => linkOf(stage_id)),
    )
    const contacts = await known(
      'contact',
      rows.map(({ person_id }) => linkOf(person_id)),
    )
    const pipelines = await pipelineOfStage([...stageIds.values()])
    const people = await members()
    return {
      kind: 'deal',
      rows: rows.flatMap((row) => {
        // A deal can't be placed without a stage that is known here, so it is left out.
        const stageId = stageIds.get(linkOf(row.stage_id))
        if (!stageId) return []
        const owner = readText(readObject(row.user_id).email, '').toLowerCase()
        return dealRow(row, {
          stageId,
          pipelineId: pipelines.get(stageId) ?? '',
          contactId: contacts.get(linkOf(row.person_id)),
          ownerId: people.get(owner),
        })
      }),
      next: {
        ...(next
          ? { step: 'deals', place: String(next) }
          : { step: options.activities === false ? null : 'complete' }),
        ...(typeof total === 'number' && { stats: { deals_total: total } }),
      },
    }
  },

  /** What was done and written about the deals. */
  async complete({ pipedrive, place, known }) {
    // Two lists share this step, so the place names the list as well. Empty reads activities from
    // 0, "activities 500" goes on from 500, and after their last page "notes 0" begins the notes.
    // Only the last page of those ends the step.
    const [list = 'activities', from = '0'] = place ? place.split(' ') : []
    const isNotes = list === 'notes'
    const path = isNotes ? 'notes' : 'activities?user_id=0'
    const { rows, next } = await pipedrive.page(path, Number(from))
    const deals = await known(
      'deal',
      rows.map(({ deal_id }) => linkOf(deal_id)),
    )
    return {
      kind: 'activity',
      rows: rows.flatMap((row) => {
        // Activities and notes that belong to no imported deal are dropped.
        const dealId = deals.get(linkOf(row.deal_id))
        return dealId ? (isNotes ? noteRow : activityRow)(row, dealId) : []
      }),
      next: next
        ? { step: 'complete', place: `${list} ${next}` }
        : isNotes
          ? { step: null }
          : { step: 'complete', place: 'notes 0' },
    }
  },
}

/** Goes on with a workspace's import, one part after the other. A part that was written before counts once. */
export async function importPipedrive(payload: unknown, host: FunctionHost): Promise<void> {
  const workspaceId = readText(readObject(payload).workspace_id, '')
  const db = asService(host)
  // Looked at between parts only: one that begins after 39 seconds is still finished, however long
  // it takes.
  const end = Date.now() + budget
  while (Date.now() < end) {
    // Read anew in each round, because the loop keeps no place of its own. A run that was cut off
    // is taken up from the same row.
    const row = dataOf(
      await db
        .from('dealwright_pipedrive')
        .select('token, step, place, options')
        .eq('workspace_id', workspaceId)
        .maybeSingle(),
    )
    // No row, a finished import or an unknown step ends the work here, and nothing more is
    // scheduled.
    const step = row?.step ? steps[row.step] : undefined
    if (!row || !step) return
    try {
      const part = await step({
        workspaceId,
        place: row.place,
        options: readObject(row.options),
        pipedrive: openPipedrive(host, row.token),
        known: (kind, ids) => knownRecords(host, workspaceId, kind, ids),
        members: () => membersByEmail(host, workspaceId),
        pipelineOfStage: (ids) => pipelinesOf(host, ids),
      })
      // Rows and next place go in a single call, so no stop can come between sending the one and
      // the other. The place that the part was read from goes along, such as "deals 500", to tell
      // a repeated part from a new one.
      dataOf(
        await db.rpc('dealwright_step_pipedrive', {
          p_workspace_id: workspaceId,
          p_stood_at: `${row.step} ${row.place}`,
          p_kind: (part.kind ?? null) as string,
          p_rows: (part.rows ?? []) as never,
          p_next: part.next as never,
        }),
      )
    } catch (error) {
      // The reason is kept before anything is thrown, so that people can see why their import
      // stands still. Step and place aren't touched, and the next try begins with the same part.
      const reason = readText(readObject(error).message, 'The import was stopped.')
      dataOf(
        await db
          .from('dealwright_pipedrive')
          .update({ error: reason })
          .eq('workspace_id', workspaceId),
      )
      dataOf(
        await db
          .from('dealwright_integration_connections')
          .update({ status: 'error', error_message: reason })
          .match({ workspace_id: workspaceId, provider: 'pipedrive' }),
      )
      // Only a person can help with a refused token; everything else is tried again by itself.
      if (error instanceof Refusal && error.code === 'token_refused') return
      throw error
    }
  }
  // Reached only when time has run out. If the last part was just written, the next run finds no
  // step and ends at once.
  dataOf(
    await db.rpc('schedule_work', {
      p_kind: 'dealwright-pipedrive',
      p_payload: { workspace_id: workspaceId, lane: workspaceId },
    }),
  )
}

async function knownRecords(
  host: FunctionHost,
  workspace_id: string,
  kind: string,
  ids: readonly string[],
) {
  // Empty links are dropped and repeated ones asked for once: 500 deals in three stages need three
  // ids.
  const wanted = [...new Set(ids.filter(Boolean))]
  const found = new Map<string, string>()
  // The ids travel in the address of the request, which mustn't grow too long. 250 of them take
  // three requests, the last with 50.
  for (let start = 0; start < wanted.length; start += 100) {
    const rows = dataOf(
      await asService(host)
        .from('dealwright_outside_records')
        .select('outside_id, record_id')
        .match({ workspace_id, kind, source: 'pipedrive' })
        .in('outside_id', wanted.slice(start, start + 100)),
    )
    for (const { outside_id, record_id } of rows) found.set(outside_id, record_id)
  }
  return found
}

async function pipelinesOf(host: FunctionHost, stageIds: readonly string[]) {
  const rows = dataOf(
    await asService(host)
      .from('dealwright_stages')
      .select('id, pipeline_id')
      .in('id', [...new Set(stageIds)].slice(0, 200)),
  )
  return new Map(rows.map(({ id, pipeline_id }) => [id, pipeline_id]))
}

/**
 * Addresses are compared in lower case, as the deals step writes them too. Guests are left out, so
 * a deal of theirs finds no owner here.
 */
async function membersByEmail(host: FunctionHost, workspaceId: string) {
  const rows = dataOf(
    await asService(host)
      .from('workspace_members')
      .select('user_id, profiles!workspace_members_profile_user_id_fkey (email)')
      .eq('workspace_id', workspaceId)
      .neq('role', 'guest'),
  )
  return new Map(rows.map((row) => [row.profiles?.email?.toLowerCase() ?? '', row.user_id]))
}
