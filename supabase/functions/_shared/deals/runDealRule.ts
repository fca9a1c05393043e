/*
 * Carries one deal through the steps of a rule or a mail series, with the database holding its
 * place between calls. The flow given to runSteps has three parts: take reads the run afresh with
 * its deal, act decides waits and branches, and settle records the move. Steps with an effect,
 * such as a mail or a changed value, do nothing in act; settle hands them to the database in the
 * same call as the next place, so that neither is stored without the other.
 */
import { meetsKnownCondition } from '#lib/databases/recordFilters.ts'
import { fillMergeFields } from '#lib/deals/mergeFields.ts'
import { type RuleStep, readRuleSteps } from '#lib/deals/ruleSteps.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { readNotation, writeDayAs, writeMoney } from '#lib/notation.ts'
import { readObject, readText } from '#lib/read.ts'
import { dayIn } from '#lib/zone.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { authorOf, noMailServer, writeMail } from '../mail/writeMail.ts'
import { type Flow, runSteps, type Standing } from '../steps/runSteps.ts'

/**
 * A run as readRun returns it, in the form that runSteps can move along.
 */
type Run = NonNullable<Awaited<ReturnType<typeof readRun>>> & Standing

/** Takes a deal through a rule or a series of mails, to its end or to the next wait. */
export async function runDealRule(payload: unknown, host: FunctionHost): Promise<void> {
  const id = readText(readObject(payload).run_id, '')
  const flow: Flow<Run, RuleStep> = {
    async take() {
      const run = await readRun(host, id)
      // A run that is gone, no longer active or not yet due gives empty lists, so there is nothing
      // to act on.
      return { steps: run?.steps ?? [], standing: run ? [run] : [] }
    },
    async act({ do: task }, [run]) {
      if (!run) return []
      if ('milliseconds' in task) {
        // The first visit sets the time to wait until, for instance 172,800,000 ms from now for
        // two days. Once time has woken the run, the same step lets it pass; without that check it
        // would wait again and again.
        return [run.woken ? {} : { until: new Date(Date.now() + task.milliseconds) }]
      }
      if ('conditions' in task) {
        const isAny = task.logic === 'or'
        for (const each of task.conditions) {
          // Each condition can name its own currency, so the fields are prepared anew for each
          // one.
          const fields = await fieldsFor(host, run, each.currency)
          // The first that holds decides for any, the first that doesn't for all.
          if (meetsKnownCondition(fields, each) === isAny) return [{ way: isAny ? 'yes' : 'no' }]
        }
        // No condition decided early. With "or" none held, so the way is "no"; otherwise all held,
        // so it is "yes". An empty list therefore gives "no" for "or" and "yes" for the rest.
        return [{ way: isAny ? 'no' : 'yes' }]
      }
      // Mails and changed values pass through here untouched; actOf turns them into what the
      // database is to do.
      return [{}]
    },
    async settle([move], step) {
      if (!move) return
      const { subject, next, dueAt, outcome } = move
      // Its author is told at once. A greeting that waits for a server would arrive in another month.
      const isStuck = step !== undefined && 'subject' in step.do && !host.env('SMTP_HOST')
      // A mail step without a mail server counts as failed, and since only a completed step gets
      // an act, no letter is prepared for it.
      const state = isStuck ? 'failed' : move.state
      dataOf(
        await asService(host).rpc('dealwright_settle_run', {
          p_run_id: id,
          p_stood_at: subject.step ?? '',
          p_act: (step && state === 'completed' && (await actOf(host, step, subject))) || {},
          p_move: {
            state,
            next: next?.id ?? null,
            due_at: dueAt?.toISOString() ?? null,
            error: isStuck ? noMailServer : (outcome.failure ?? null),
          },
        }),
      )
    },
  }
  await runSteps(flow, Number.POSITIVE_INFINITY)
}

/** The deal as a condition sees it, with its value in the condition's own currency. */
async function fieldsFor(host: FunctionHost, { fields, dealId }: Run, currency?: string) {
  if (!currency || currency === fields.currency) return fields
  const worth = dataOf(
    await asService(host).rpc('dealwright_worth', { p_deal_id: dealId, p_currency: currency }),
  )
  // Stops here instead of comparing an amount in one currency with a limit in another.
  if (worth === null) throw new Error(`No exchange rate is known for ${currency}.`)
  return { ...fields, value: worth }
}

/** What a step writes, for the database to do together with the deal's next place. */
async function actOf(host: FunctionHost, { id, do: task }: RuleStep, run: Run) {
  // The order matters: a step with a value is handed on as it is, then whatever isn't a mail gets
  // no act, and only mails go on to the author and the merge fields.
  if ('value' in task) return { type: task.type, value: task.value, step: id }
  if (!('subject' in task)) return undefined
  const author = run.authorId && (await authorOf(host, run.authorId))
  // Refused by the database, which tells whoever began it.
  if (!author) return { type: 'send_email', step: id, mail: {} }
  const fill = (text: string) =>
    fillMergeFields(text, {
      deal: run.fields,
      stages: run.stages,
      sender: author.name,
      today: dayIn(run.zone),
      // Amounts and dates follow the workspace's notation, and today is the day in its time zone,
      // not the server's.
      money: (value, currency) => withoutEmptyDecimals(writeMoney(value, currency, run.notation)),
      writeDay: (day) => writeDayAs(day, run.notation.date_format),
    })
  const [subject, text] = [fill(task.subject), fill(task.body)]
  const mail = writeMail(host, author, { subject, text, isSeries: true })
  return { type: 'send_email', step: id, mail }
}

async function readRun(host: FunctionHost, id: string) {
  const db = asService(host)
  // Only an active run is taken, and only if it is due within the next second. That leeway lets a
  // call that comes slightly early still find its run: one due 0.8 seconds from now is taken, one
  // due in 2 seconds isn't.
  const run = dataOf(
    await db
      .from('dealwright_runs')
      .select('flow, step, tries, woken, author_id, dealwright_deals (*)')
      .match({ id, status: 'active' })
      .lte('due_at', new Date(Date.now() + 1000).toISOString())
      .maybeSingle(),
  )
  if (!run) return undefined
  const deal = run.dealwright_deals
  const workspace = dataOf(
    await db.from('workspaces').select('notation, timezone').eq('id', deal.workspace_id).single(),
  )
  const stages = dataOf(
    await db.from('dealwright_stages').select('id, name').eq('pipeline_id', deal.pipeline_id),
  )
  // Missing texts become empty strings for conditions and merge fields, and the stage's name is
  // looked up among those of the deal's pipeline. Any woken value other than "time" is dropped, so
  // a wait step would then set its wait.
  return {
    steps: readRuleSteps(run.flow),
    step: run.step,
    tries: run.tries,
    woken: run.woken === 'time' ? ('time' as const) : undefined,
    authorId: run.author_id,
    dealId: deal.id,
    notation: readNotation(workspace.notation),
    zone: workspace.timezone,
    stages: stages ?? [],
    fields: {
      title: deal.title,
      value: deal.value,
      currency: deal.currency,
      stageId: deal.stage_id,
      stage: stages?.find((stage) => stage.id === deal.stage_id)?.name ?? '',
      probability: deal.probability,
      priority: deal.priority,
      outcome: deal.outcome,
      labels: deal.labels,
      companyName: deal.company_name ?? '',
      contactName: deal.contact_name ?? '',
      contactEmail: deal.contact_email ?? '',
      expectedCloseDate: deal.expected_close_date ?? '',
    },
  }
}
