/*
 * Compares a draft pay run with what the people in it should get now, and on request rewrites the
 * lines that differ. The caller's right to pay is checked with their own client before the service
 * client reads the books. Lines are read in parts, each with the people, leave and earlier pay
 * that belong to it, and changes are gathered over all parts before the first is written.
 */
import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { draftChanges, isOutdated, type PayBasis, type PayDraft } from '#lib/payroll/draft.ts'
import type { EarlierPays } from '#lib/payroll/earlierPay.ts'
import type { LeaveDays } from '#lib/payroll/leave.ts'
import {
  type HrEmployee,
  mergeEmployees,
  type OwnEmployee,
  underTodaysIds,
} from '#lib/payroll/people.ts'
import { taxYearDays, taxYearOf } from '#lib/payroll/taxTables.ts'
import { asService, type Client } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  run_id: z.uuid(),
  /** Whether to bring the draft up to date, too. */
  work_out: z.boolean().optional(),
})

/** What `ledgra_pay_run_basis` gives. */
interface Part {
  /**
   * In the order in which they are read on: the id of the last one is where the next part begins.
   */
  lines: PayDraft['lines']
  hr: HrEmployee[]
  own: OwnEmployee[]
  leave: LeaveDays[]
  earlier: EarlierPays
  rate_needed: string | null
}

/**
 * Says of a draft whether it still holds what people are to get, and in which currency the books are that have no rate for
 * it. Whoever is appointed to pay in HR has no place in the books, so the server reads there for them.
 */
export default async function payRun(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { run_id, work_out } = await readBody(request, body)
  // This has to come before the service client is used, since what follows reads with the server's
  // rights and not the caller's.
  await requirePaying(db, run_id)
  const service = asService(host)
  const run = dataOf(await service.from('ledgra_pay_runs').select().eq('id', run_id).single())
  const tables = dataOf(
    await service
      .from('ledgra_tax_tables')
      .select()
      .eq('company_id', run.company_id)
      .eq('country', run.country),
  )
  // The day of payment decides the tax year, whatever days the work was done on.
  const [p_year_start, p_year_end] = taxYearDays(
    run.country,
    taxYearOf(run.country, run.payment_date),
  )

  const changes: { id: string }[] = []
  let outdated = false
  let part: Part | undefined
  // A part of exactly 1000 lines may have a successor, so 2300 lines take three calls, and 2000
  // take three as well, the last of them empty. The size here has to match what the database
  // function gives at most, or the loop would end too early.
  do {
    const after = part?.lines.at(-1)?.id
    part = dataOf(
      await service.rpc('ledgra_pay_run_basis', {
        p_id: run_id,
        p_year_start,
        p_year_end,
        ...(after && { p_after: after }),
      }),
    ) as unknown as Part
    const employees = mergeEmployees(run.company_id, part.hr, part.own)
    // The leave is matched to the merged employees, so the merging has to come first.
    const leave = underTodaysIds(part.leave, employees)
    const basis: PayBasis = { employees, leave, tables, earlier: part.earlier }
    const draft = { ...run, lines: part.lines }
    // One outdated part is enough, and later parts can't take it back.
    outdated ||= isOutdated(draft, basis)
    if (work_out) changes.push(...draftChanges(draft, basis))
  } while (part.lines.length === 1000)

  // Each batch names the state of the run that it builds on: the first the one read above, the
  // next the one that the batch before gave back. With 1200 changes, batches of 500, 500 and 200
  // go out in turn, so they can't be sent side by side.
  let seen = run.updated_at
  for (let at = 0; at < changes.length; at += 500) {
    const { data, error } = await service.rpc('ledgra_change_pay_run_lines', {
      p_id: run_id,
      p_seen: seen,
      p_lines: changes.slice(at, at + 500) as unknown as Json,
    })
    if (error) throw databaseRefusal(error)
    seen = (data as unknown as typeof run).updated_at
  }
  // Once the draft was worked out anew, it no longer counts as outdated.
  return reply({ outdated: outdated && !work_out, rate_needed: part.rate_needed })
}

/** Refuses whoever may not approve and pay this pay run. */
async function requirePaying(db: Client, runId: string): Promise<void> {
  const runs = db.from('crewden_payroll_runs').select('workspace_id, company_id')
  const run = dataOf(await runs.eq('id', runId).maybeSingle())
  // A run that the caller can't see leaves this null. The list of companies is then empty, and
  // they get the same refusal as someone without the right.
  const me = run && dataOf(await db.rpc('crewden_me', { p_workspace_id: run.workspace_id! }))
  const { pays_in = [] } = (me ?? {}) as { pays_in?: string[] }
  if (!pays_in.includes(run?.company_id ?? '')) {
    throw new Refusal(403, 'forbidden', 'Your role doesn’t allow you to pay people.')
  }
}
