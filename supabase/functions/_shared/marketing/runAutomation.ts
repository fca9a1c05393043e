/*
 * Moves contacts through the steps of one automation, while the database keeps where each of them
 * stands. runSteps drives the flow object: take fetches steps and contacts, act works out what a
 * step means for them, and settle writes the moves back in one call. An email step hands its
 * mailing from act to settle through a shared variable, so the two must run in that order for the
 * same step.
 */
import type { Json } from '#lib/database.generated.ts'
import { type AutomationStep, readSteps } from '#lib/marketing/automationSteps.ts'
import { readBlocks } from '#lib/marketing/emailBlocks.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { type Flow, type Move, runSteps, type Standing } from '../steps/runSteps.ts'
import { campaignMailing } from './campaignMailing.ts'
import { sendingState } from './sendingState.ts'

interface Contact extends Standing {
  id: string
}

/** Takes the readers of an automation from step to step, a thousand at a time, as far as their time has come. */
export async function runAutomation(host: FunctionHost, p_automation_id: string, most?: number) {
  const db = asService(host)
  const moved = { processed: 0, completed: 0 }
  // Written in `act`, and sent with `settle` in one transaction.
  let mailing: object = {}

  const flow: Flow<Contact, AutomationStep> = {
    async take() {
      const taken = readObject(dataOf(await db.rpc('heraldo_take_contacts', { p_automation_id })))
      const standing = readList(taken.standing) as (Contact & { woken: Standing['woken'] | null })[]
      return {
        steps: readSteps(taken.nodes),
        standing: standing.map((one) => ({ ...one, woken: one.woken ?? undefined })),
      }
    },
    // Gives one outcome per contact, in the order of standing.
    async act(step, standing) {
      if (step.type === 'delay') {
        const until = new Date(Date.now() + step.milliseconds)
        // Whoever was woken has no further wait and gets an empty outcome. For the others, a delay
        // of 60,000 ms begun at 10:00:00 gives 10:01:00.
        return standing.map(({ woken }) => (woken ? {} : { until }))
      }
      if (step.type === 'condition') {
        const p_ids = standing.map(({ id }) => id)
        const call = { p_ids, p_test: step.does, p_value: step.value }
        const holds = new Set(dataOf(await db.rpc('heraldo_test_contacts', call)))
        return standing.map(({ id }) => ({ way: holds.has(id) ? 'yes' : 'no' }))
      }
      // Written once for the whole group. If the campaign is gone or empty, this throws before any
      // outcome is given.
      if (step.type === 'email') mailing = await writeMail(host, step.campaignId)
      return standing.map(() => ({}))
    },
    // Without a step, or with one that is neither email nor action, the database gets empty
    // objects for act and mailing and only the moves count.
    async settle(moves, step) {
      const does = step?.type === 'email' ? 'send_email' : step?.does
      const act = step && { does, value: step.value, campaign_id: step.campaignId }
      const count = dataOf(
        await db.rpc('heraldo_settle_contacts', {
          p_automation_id,
          p_act: (step?.type === 'email' || step?.type === 'action' ? act : {}) as Json,
          p_mailing: (step?.type === 'email' ? mailing : {}) as Json,
          p_moves: together(moves),
        }),
      )
      moved.processed += count
      moved.completed += moves.filter(({ end }) => end === 'completed').length
    },
  }
  const left = await runSteps(flow, most)
  return { ...moved, isDone: left === 'all done' }
}

/** Those who go the same way are written down as one. */
function together(moves: readonly Move<Contact, AutomationStep>[]): Json {
  const groups = new Map<string, { ids: string[] }>()
  for (const { subject, state, next, dueAt, end, outcome } of moves) {
    const way = {
      stood_at: subject.step,
      state,
      next: next?.id ?? null,
      due_at: dueAt ? `${dueAt.toISOString().slice(0, 19)}Z` : null,
      end: end ?? null,
      error: outcome.failure ?? null,
    }
    // Equal ways give equal text because the properties are always written in the same order. Due
    // times were cut to whole seconds, so 10:00:00.120 and 10:00:00.870 share a group.
    const key = JSON.stringify(way)
    const group = groups.get(key) ?? { ids: [], ...way }
    group.ids.push(subject.id)
    groups.set(key, group)
  }
  return [...groups.values()]
}

async function writeMail(host: FunctionHost, id: string) {
  const campaign = dataOf(
    await asService(host)
      .from('heraldo_campaigns')
      .select('workspace_id, name, subject, preheader, content')
      .eq('id', id)
      .maybeSingle(),
  )
  const { missing } = sendingState(host)
  if (missing) throw new Error(missing)
  if (!campaign) throw new Error('Its email no longer exists.')
  // A subject of nothing but spaces counts as empty, and so does a mail without blocks.
  if (!readText(campaign.subject, '').trim() || readBlocks(campaign.content).length === 0) {
    throw new Error(`The email “${campaign.name}” is empty.`)
  }
  return campaignMailing(host, campaign)
}
