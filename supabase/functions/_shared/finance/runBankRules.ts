import { type BankRule, type RuledTxn, readBankRule } from '#lib/banking/bankRules.ts'
import {
  addRuleRuns,
  noRuleRun,
  planRuleRun,
  type RuleRunResult,
  ruleItemsAtOnce,
} from '#lib/banking/planRuleRun.ts'
import { nextScheduleRun } from '#lib/banking/ruleSchedules.ts'
import type { Json } from '#lib/database.generated.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

const rowLimit = 1000

/** The lines that no rule and no person has decided about yet. */
async function openLines(db: Client, companyId: string): Promise<RuledTxn[]> {
  const lines: RuledTxn[] = []
  for (;;) {
    const data = dataOf(
      await db
        .from('ledgra_bank_transactions')
        .select(
          'id, bank_account_id, date, description, reference, amount, txn_type, category, status',
        )
        .eq('company_id', companyId)
        .in('status', ['uncategorized', 'ai_suggested'])
        .order('id')
        .range(lines.length, lines.length + rowLimit - 1),
    )
    lines.push(...data)
    if (data.length < rowLimit) return lines
  }
}

async function postingContext(db: Client, companyId: string) {
  const [banks, taxRates] = await Promise.all([
    db
      .from('ledgra_bank_accounts')
      .select('id, account_id, currency, account_name')
      .eq('company_id', companyId),
    db.from('ledgra_tax_rates').select().eq('company_id', companyId),
  ])
  if (banks.error ?? taxRates.error) throw banks.error ?? taxRates.error
  return {
    banks: new Map((banks.data ?? []).map((bank) => [bank.id, bank])),
    taxRates: new Map((taxRates.data ?? []).map((rate) => [rate.id, rate])),
  }
}

/** Runs a company's rules because their schedule says so, in the name of whoever set it up. */
export async function runScheduledRules(host: FunctionHost, scheduleId: string): Promise<void> {
  const db = asService(host)
  const schedule = dataOf(
    await db.from('ledgra_rules_schedule').select().eq('id', scheduleId).maybeSingle(),
  )
  const now = new Date()
  // Switched off, changed, or done by another call for the same time.
  if (!schedule?.enabled || new Date(schedule.next_due_at) > now) return

  // The next run first: one that fails doesn't end them.
  const { data: taken, error: refused } = await db
    .from('ledgra_rules_schedule')
    .update({ next_due_at: nextScheduleRun(schedule, now).toISOString() })
    .match({ id: scheduleId, next_due_at: schedule.next_due_at })
    .select('id')
  if (refused) throw refused
  if (taken.length === 0) return

  let result: RuleRunResult = noRuleRun
  let failure: string | null = null
  try {
    const rules = dataOf(
      await db
        .from('ledgra_bank_rules')
        .select()
        .match({ company_id: schedule.company_id, is_active: true }),
    )
    const active: BankRule[] = rules.map(readBankRule)
    const items =
      active.length === 0
        ? []
        : planRuleRun(
            active,
            await openLines(db, schedule.company_id),
            await postingContext(db, schedule.company_id),
          )
    for (let from = 0; from < items.length; from += ruleItemsAtOnce) {
      const written = dataOf(
        await db.rpc('ledgra_apply_scheduled_rules', {
          p_schedule_id: scheduleId,
          p_items: items.slice(from, from + ruleItemsAtOnce) as unknown as Json,
        }),
      )
      result = addRuleRuns(result, written as unknown as RuleRunResult)
    }
  } catch (cause) {
    failure =
      cause instanceof Error ? cause.message : String((cause as { message?: string })?.message)
  }
  dataOf(
    await db
      .from('ledgra_rules_schedule')
      .update({
        last_run_at: now.toISOString(),
        last_result: result as unknown as Json,
        last_error: failure ?? result.error ?? null,
      })
      .eq('id', scheduleId),
  )
}
