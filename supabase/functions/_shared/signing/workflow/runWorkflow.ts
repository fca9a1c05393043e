import { readObject, readText } from '#lib/read.ts'
import type { WorkflowStep } from '#lib/signing/workflowSteps.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import { type Flow, reasonOf, runSteps } from '../../steps/runSteps.ts'
import { type Run, readRun } from './readRun.ts'
import { steps, type WorkflowOutcome } from './steps.ts'

/**
 * Takes a run from where it stands to its end, or to the next step that waits. It is called again when what
 * it waits for has happened, when its time has come, and after a crash, which repeats the step at hand.
 */
export async function runWorkflow(payload: unknown, host: FunctionHost): Promise<void> {
  const id = readText(readObject(payload).run_id, '')
  const db = asService(host)

  const flow: Flow<Run, WorkflowStep> = {
    async take() {
      const run = await readRun(host, id)
      return { steps: run?.steps ?? [], standing: run ? [run] : [] }
    },
    async act(step, [run]) {
      if (!run) return []
      dataOf(
        await db.rpc('inkseal_begin_step', {
          p_run_id: id,
          p_type: step.type,
          p_label: step.label,
        }),
      )
      const signer = run.signers.find((one) => one.id === step.signerId)
      try {
        const act = steps[step.type]
        if (!act) throw new Error(`Nothing here does “${step.type}”.`)
        return [await act({ host, run, config: step.config, signer }, step)]
      } catch (error) {
        return [{ failure: reasonOf(error) }]
      }
    },
    async settle([move]) {
      if (!move) return
      const { outcome, next, passed, dueAt, state, end, subject } = move
      const { output, failure, waitsFor, branch, approverId, question } = outcome as WorkflowOutcome
      dataOf(
        await db.rpc('inkseal_settle_step', {
          p_run_id: id,
          p_stood_at: subject.step ?? '',
          p_move: {
            state,
            end,
            next: next?.id,
            due_at: dueAt?.toISOString(),
            output,
            failure,
            branch,
            waits_for: waitsFor,
            approver_id: approverId,
            question,
            steps: outcome.steps,
            passed: passed.map(({ type, label }) => ({ type, label })),
          } as never,
        }),
      )
    },
  }
  await runSteps(flow, Number.POSITIVE_INFINITY)
}
