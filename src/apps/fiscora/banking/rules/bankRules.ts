import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import {
  type BankRule,
  type BankRuleInput,
  type RuledTxn,
  readBankRule,
  validateBankRule,
} from '#lib/banking/bankRules.ts'
import type { RuleRunItem, RuleRunResult } from '#lib/banking/planRuleRun.ts'
import { type SimpleRule, suggestAccounts } from '#lib/banking/simpleRules.ts'
import type { Json } from '#lib/database.generated.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { bankAccounts, taxRates } from '../../trade/choices.ts'
import { changeDocuments } from '../../trade/documents.ts'

export const bankRules = defineRecords({
  table: 'ledgra_bank_rules',
  key: 'fiscora-bank-rules',
  scope: 'company_id',
  order: [
    ['priority', 'asc'],
    ['name', 'asc'],
  ],
  messages: {
    added: 'Bank rule created',
    updated: 'Bank rule updated',
    removed: 'Bank rule deleted',
  },
  alsoChanges: ['ledgra_audit_log'],
})

/** What a form holds, as it is stored; or the reason why it can't be. */
function storable(input: BankRuleInput) {
  const mistake = validateBankRule(input)
  if (mistake) throw new Error(mistake)
  return {
    ...input,
    name: input.name.trim(),
    conditions: input.conditions as unknown as Json,
    actions: input.actions as unknown as Json,
  }
}

export async function createRule(companyId: string | null, input: BankRuleInput) {
  const rule = storable(input)
  if (!companyId) throw new Error('No company selected')
  return readBankRule(await bankRules.add({ company_id: companyId, ...rule }))
}

export const updateRule = async (id: string, input: BankRuleInput) =>
  readBankRule(await bankRules.update({ id, ...storable(input) }))

export async function toggleRule(id: string, is_active: boolean) {
  const { error } = await supabase.from('ledgra_bank_rules').update({ is_active }).eq('id', id)
  void queryClient.invalidateQueries({ queryKey: ['fiscora-bank-rules'] })
  if (error) financeToast.error(error)
}

/** The lines that nobody has decided about yet. */
const readOpenLines = (companyId: string) =>
  readAll<RuledTxn>((from, to) =>
    supabase
      .from('ledgra_bank_transactions')
      .select(
        'id, bank_account_id, date, description, reference, amount, txn_type, category, status',
      )
      .eq('company_id', companyId)
      .in('status', ['uncategorized', 'ai_suggested'])
      .order('id')
      .range(from, to),
  )

async function activeRules(companyId: string): Promise<BankRule[]> {
  const rows = await queryClient.fetchQuery({ ...bankRules.list(companyId), staleTime: 0 })
  return rows.map(readBankRule).filter((rule) => rule.is_active)
}

async function applyRules(
  companyId: string,
  rules: readonly BankRule[],
  lines: readonly RuledTxn[],
  source: 'manual' | 'auto' = 'manual',
  onProgress?: (done: number, total: number) => void,
): Promise<RuleRunResult> {
  const { addRuleRuns, noRuleRun, planRuleRun, ruleItemsAtOnce } = await import(
    '#lib/banking/planRuleRun.ts'
  )
  const [banks, rates] = await Promise.all([
    queryClient.fetchQuery(bankAccounts.list(companyId)),
    queryClient.fetchQuery(taxRates.list(companyId)),
  ])
  const items: RuleRunItem[] = planRuleRun(rules, lines, {
    banks: new Map(banks.map((bank) => [bank.id, bank])),
    taxRates: new Map(rates.map((rate) => [rate.id, rate])),
  })
  if (items.length === 0) return noRuleRun
  return changeDocuments(async () => {
    let result = noRuleRun
    for (let from = 0; from < items.length; from += ruleItemsAtOnce) {
      onProgress?.(from, items.length)
      const part = await callDatabase('ledgra_apply_bank_rules', {
        p_company_id: companyId,
        p_items: items.slice(from, from + ruleItemsAtOnce) as unknown as Json,
        p_source: source,
      })
      result = addRuleRuns(result, part as unknown as RuleRunResult)
    }
    void queryClient.invalidateQueries({ queryKey: ['fiscora-bank-rule-stats'] })
    void queryClient.invalidateQueries({ queryKey: ['fiscora-bank-rule-activity'] })
    return result
  })
}

/** "Applied to 4 · posted 3 · 1 post failed" */
function tellRun({ applied, posted, skipped, postFailed, error }: RuleRunResult, start: string) {
  if (applied === 0) {
    if (error) financeToast.warn('No rule could be applied', { description: error })
    else financeToast.info('No matching transactions')
    return
  }
  const parts = [
    `${start} ${applied}`,
    posted > 0 && `posted ${posted}`,
    skipped > 0 && `${skipped} skipped`,
    postFailed > 0 && `${postFailed} post failed`,
  ]
  const text = parts.filter(Boolean).join(' · ')
  if (error) financeToast.warn(text, { description: error })
  else financeToast.success(text)
}

export async function runRulesNow(companyId: string): Promise<void> {
  const rules = await activeRules(companyId)
  const lines = rules.length > 0 ? await readOpenLines(companyId) : []
  tellRun(await applyRules(companyId, rules, lines), 'Applied rules to')
}

/** Runs the rules over lines that have just come in. Quiet: the import tells the whole of it. */
export async function runRulesOn(
  companyId: string,
  ids: readonly string[],
  onProgress?: (done: number, total: number) => void,
): Promise<RuleRunResult> {
  const rules = await activeRules(companyId)
  const wanted = new Set(ids)
  const lines =
    rules.length > 0 ? (await readOpenLines(companyId)).filter(({ id }) => wanted.has(id)) : []
  return applyRules(companyId, rules, lines, 'auto', onProgress)
}

/** Notes what the banking defaults say of lines that no rule took, for someone to confirm. */
export async function suggestAccountsFor(
  companyId: string,
  ids: readonly string[],
  rules: readonly SimpleRule[],
): Promise<void> {
  if (rules.length === 0) return
  const wanted = new Set(ids)
  const open = (await readOpenLines(companyId)).filter(({ id }) => wanted.has(id))
  for (const [contra_account_id, lines] of suggestAccounts(rules, open)) {
    await inParts(lines, (part) =>
      supabase
        .from('ledgra_bank_transactions')
        .update({ status: 'ai_suggested', contra_account_id, classification_source: 'rule' })
        .in('id', part)
        .eq('status', 'uncategorized')
        .select('id'),
    )
  }
}

export async function previewRulesNow(companyId: string) {
  const [{ buildRulePreview }, rules, lines] = await Promise.all([
    import('#lib/banking/rulePreview.ts'),
    activeRules(companyId),
    readOpenLines(companyId),
  ])
  return buildRulePreview(rules, lines)
}

/** The lines that a rule could take. */
export const openLines = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-bank-txns', companyId, 'open'],
    tables: ['ledgra_bank_transactions'],
    enabled: companyId !== null,
    read: () => readOpenLines(companyId!),
  })

/** Applies one rule to lines like the one that it was made from. */
export async function applyRuleToSimilar(rule: BankRule, candidates: readonly RuledTxn[]) {
  const result = await applyRules(rule.company_id, [{ ...rule, is_active: true }], candidates)
  tellRun(result, 'Applied to')
  return result
}

// ---------------------------------------------------------------- what the rules did

export const bankRuleStats = (companyId: string | null, ids: readonly string[]) =>
  tableQuery({
    key: ['fiscora-bank-rule-stats', ids.toSorted()],
    tables: ['ledgra_bank_rule_applications'],
    enabled: companyId !== null && ids.length > 0,
    read: async () => {
      const rows = await callDatabase('ledgra_bank_rule_stats', { p_company_id: companyId! })
      return new Map(
        (
          rows as unknown as { rule_id: string; applied_count: number; last_applied_at: string }[]
        ).map((row) => [row.rule_id, row]),
      )
    },
  })

interface RuleActivity {
  id: string
  rule_id: string
  /** Null where the rule no longer exists. */
  rule_name: string | null
  transaction_id: string
  txn_description: string | null
  txn_amount: number | null
  txn_type: string | null
  txn_status: string | null
  reason: string | null
  applied_at: string
  source: string
}

/** The latest lines that rules decided about. */
export const bankRuleActivity = (companyId: string | null, limit = 50) =>
  tableQuery({
    key: ['fiscora-bank-rule-activity', companyId, limit],
    tables: ['ledgra_bank_rule_applications', 'ledgra_bank_rules', 'ledgra_bank_transactions'],
    enabled: companyId !== null,
    staleTime: 15_000,
    read: async (signal): Promise<RuleActivity[]> => {
      const [rules, log] = await Promise.all([
        queryClient.fetchQuery(bankRules.list(companyId)),
        supabase
          .from('ledgra_bank_rule_applications')
          .select('id, rule_id, transaction_id, applied_at, source, reason')
          .eq('company_id', companyId!)
          .order('applied_at', { ascending: false })
          .limit(limit)
          .abortSignal(signal),
      ])
      const rows = dataOf(log) ?? []
      if (rows.length === 0) return []
      // A line that can't be read leaves its fields empty.
      const { data: lines } = await supabase
        .from('ledgra_bank_transactions')
        .select('id, description, amount, txn_type, status')
        .in('id', [...new Set(rows.map((row) => row.transaction_id))])
      return rows.map((row) => {
        const line = lines?.find(({ id }) => id === row.transaction_id)
        return {
          ...row,
          rule_name: rules.find(({ id }) => id === row.rule_id)?.name ?? null,
          txn_description: line?.description ?? null,
          txn_amount: line?.amount ?? null,
          txn_type: line?.txn_type ?? null,
          txn_status: line?.status ?? null,
        }
      })
    },
  })
