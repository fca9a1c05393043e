import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { runSteps } from '../steps/runSteps.ts'

/** Has a rule act on its ticket. All its actions are one step, which the database does whole or not at all. */
export async function runTicketRule(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const id = readText(readObject(payload).run_id, '')
  let isTried = false
  await runSteps({
    async take() {
      // What has to wait comes back with its own due work.
      if (isTried) return { steps: [], standing: [] }
      const run = await db
        .from('assistra_runs')
        .select('tries')
        .match({ id, status: 'active' })
        .maybeSingle()
      const standing = dataOf(run)
      return { steps: [{ id: 'act' }], standing: standing ? [{ ...standing, step: null }] : [] }
    },
    act: async () => [{}],
    async settle() {
      isTried = true
      dataOf(await db.rpc('assistra_settle_run', { p_run_id: id }))
    },
  })
}
