/*
 * Handles long work in portions: machine translation of a file, and the clearing of removed texts
 * with their stored files. Both loops ask the database for the next portion, finish it, and go on
 * until nothing is left or their time is used up. Then they schedule work of their own kind, which
 * goes on from what the database holds. No progress is kept in memory between calls.
 */
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeStored } from '../files/removeStored.ts'
import type { FunctionHost } from '../host.ts'
import { placeOf } from '../translation/placeOf.ts'
import { translateTexts } from '../translation/translateTexts.ts'
import type { DueHandlers } from './handlers.ts'

/** After so many milliseconds the rest is left to the next call. */
const budget = 25_000
/**
 * Used where the host is marked as brief. Time is checked only after a portion, so even a short
 * budget gets one done, and a portion begun just before the end still runs to its own end.
 */
const briefBudget = 800

/**
 * One segment as versalo_next_for_machine gives it. The row is cast and not checked, so a change
 * in that function must be followed here.
 */
interface Waiting {
  id: string
  number: number
  form: number
  source: string
  context_before: string | null
  context_after: string | null
  tags: string[]
}

/** Translates a file, twenty segments at a time: what is paid for is stored before more is asked. */
async function translateFile(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_run_id = readText(readObject(payload).run_id, '')
  const end = Date.now() + (host.isBrief ? briefBudget : budget)
  do {
    const next = readObject(dataOf(await db.rpc('versalo_next_for_machine', { p_run_id })))
    const segments = readList(next.segments) as Waiting[]
    // It was stopped, or all is done.
    if (segments.length === 0) return void dataOf(await db.rpc('versalo_end_machine', { p_run_id }))
    const text = (name: string) => readText(next[name], '')
    try {
      // Texts and places are built from the same list in the same order, since the answers are
      // matched to segments by index.
      const answers = await translateTexts(host, {
        payer: { userId: text('user_id'), app: 'versalo', workspaceId: text('workspace_id') },
        from: text('from'),
        to: text('to'),
        texts: segments.map(({ source }) => source),
        places: segments.map((segment) => placeOf(segment.source, segment)),
        projectId: text('project_id'),
        terms: readList(next.terms) as { source: string; target: string }[],
        signal: AbortSignal.timeout(120_000),
      })
      // A segment without an answer is dropped here and only counted: 20 segments with 18 answers
      // store 18 texts and report 2 left out.
      const texts = segments.flatMap(({ id }, i) =>
        answers[i] ? [{ id, text: answers[i].text }] : [],
      )
      // Taken from all segments and not just the answered ones, so the reported position covers
      // the whole portion even if its last text was left out.
      const last = segments.at(-1)!
      dataOf(
        await db.rpc('versalo_keep_machine', {
          p_run_id,
          p_texts: texts,
          p_number: last.number,
          p_form: last.form,
          p_left_out: segments.length - texts.length,
        }),
      )
    } catch (error) {
      // People see why, keep what was done, and begin again when it is mended.
      const p_failure = error instanceof Error ? error.message : 'The model gave no answer.'
      // Ends the run with its reason and returns normally, so this work doesn't fail. Errors while
      // storing the texts land here too.
      return void dataOf(await db.rpc('versalo_end_machine', { p_run_id, p_failure }))
    }
  } while (Date.now() < end)
  // The payload goes along unchanged, so the next call finds the same run by its id.
  dataOf(await db.rpc('schedule_work', { p_kind: 'versalo-machine', p_payload: payload as never }))
}

/** Deletes what was removed, some thousand texts at a time. */
async function clear(_: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const end = Date.now() + (host.isBrief ? briefBudget : budget)
  do {
    const { paths, is_done } = readObject(dataOf(await db.rpc('versalo_clear')))
    const gone = readList(paths).map(String)
    // Files go before is_done is looked at, as the last portion can bring paths as well.
    if (gone.length) await removeStored(host, gone)
    if (is_done) return
  } while (Date.now() < end)
  dataOf(await db.rpc('schedule_work', { p_kind: 'versalo-clear' }))
}

/**
 * Clearing has two kinds, one that the loop above schedules to continue and one for the daily
 * round. Both run the same function.
 */
export const versaloHandlers: DueHandlers = {
  'versalo-machine': translateFile,
  'versalo-clear': clear,
  'versalo-daily': clear,
}
