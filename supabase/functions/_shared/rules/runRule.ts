import { readObject, readText } from '#lib/read.ts'
import { type RuleStep, readRuleSteps } from '#lib/rules/ruleSteps.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { runSteps, type Standing } from '../steps/runSteps.ts'

const hour = 3_600_000

/** Takes a record through a rule, to its end or to the next wait. The database acts, in the name of the rule's author. */
export async function runRule(payload: unknown, host: FunctionHost): Promise<void> {
  const p_run_id = readText(readObject(payload).run_id, '')
  const db = asService(host)
  await runSteps<Standing, RuleStep>(
    {
      async take() {
        const run = dataOf(
          await db
            .from('rule_runs')
            .select('steps, step, tries, woken')
            .match({ id: p_run_id, status: 'active' })
            .lte('due_at', new Date(Date.now() + 1000).toISOString())
            .maybeSingle(),
        )
        if (!run) return { steps: [], standing: [] }
        const woken = run.woken === 'time' ? ('time' as const) : undefined
        return { steps: readRuleSteps(run.steps), standing: [{ ...run, woken }] }
      },
      async act(step, [run]) {
        if (step.kind === 'wait' && !run?.woken) {
          return [{ until: new Date(Date.now() + (step.days * 24 + step.hours) * hour) }]
        }
        if (step.kind !== 'ask') return [{}]
        const { logic, conditions } = step
        const p_filter = { logic, conditions } as never
        const isMet = dataOf(await db.rpc('ask_rule_run', { p_run_id, p_filter }))
        return [{ way: isMet ? 'yes' : 'no' }]
      },
      async settle([move], step) {
        if (!move) return
        const { subject, state, next, dueAt, outcome } = move
        dataOf(
          await db.rpc('settle_rule_run', {
            p_run_id,
            p_stood_at: subject.step ?? '',
            p_act: (step?.kind === 'act' && state === 'completed' ? step : {}) as never,
            p_move: {
              state,
              next: next?.id ?? null,
              due_at: dueAt?.toISOString() ?? null,
              error: outcome.failure ?? null,
            },
          }),
        )
      },
    },
    Number.POSITIVE_INFINITY,
  )
}
