/*
 * Takes the one run named by the payload through `runSteps`: `take` reads where it stands, `act`
 * gives an empty outcome, and `settle` hands the resulting move to the database.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import type { Step } from '../steps/route.ts'
import { runSteps, type Standing } from '../steps/runSteps.ts'

const steps: readonly Step[] = [{ id: 'act' }]

/** Does for a task what a rule says. The database acts, together with writing down what became of it. */
export async function runTaskRule(payload: unknown, host: FunctionHost): Promise<void> {
  const p_run_id = readText(readObject(payload).run_id, '')
  const db = asService(host)
  await runSteps<Standing, Step>(
    {
      async take() {
        const run = dataOf(
          await db
            .from('workstep_automation_logs')
            .select('step, tries')
            .match({ id: p_run_id, status: 'active' })
            .maybeSingle(),
        )
        // A run that is missing or no longer active gives an empty list, so there is nothing to
        // move.
        return { steps, standing: run ? [run] : [] }
      },
      act: async () => [{}],
      async settle([move], step) {
        if (!move) return
        // `p_acts` is true only for a step that was completed. After a failure the call still goes
        // out, with the error and without acting.
        dataOf(
          await db.rpc('workstep_settle_rule', {
            p_run_id,
            p_stood_at: move.subject.step ?? '',
            p_acts: step !== undefined && move.state === 'completed',
            p_move: { next: move.next?.id ?? null, error: move.outcome.failure ?? null },
          }),
        )
      },
    },
    Number.POSITIVE_INFINITY,
  )
}
