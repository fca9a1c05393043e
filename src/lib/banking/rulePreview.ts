import type { BankRule, RuledTxn } from './bankRules.ts'
import { amountOf } from './issue.ts'
import { isOpenForRules, planRuleApplications } from './rulePlanner.ts'

/** What a run of the rules would do, without doing it. */
export function buildRulePreview(rules: readonly BankRule[], txns: readonly RuledTxn[]) {
  const plan = planRuleApplications(rules, txns)
  const rows = plan.items.map(({ txn, rule, actions }) => ({
    txn_id: txn.id,
    txn_date: txn.date ?? null,
    txn_description: txn.description ?? null,
    txn_amount: amountOf(txn.amount) ?? 0,
    txn_type: txn.txn_type ?? '',
    txn_status: txn.status ?? '',
    rule_id: rule.id,
    rule_name: rule.name,
    rule_priority: rule.priority,
    contra_account_id: actions.contra_account_id ?? null,
    contact_id: actions.contact_id ?? null,
    would_auto_post: rule.auto_create_journal && Boolean(actions.contra_account_id),
  }))
  return {
    rows,
    hitsByRule: plan.hitsByRule,
    unmatchedCount: plan.unmatched.length,
    consideredCount: txns.filter(isOpenForRules).length,
    wouldPostCount: rows.filter((row) => row.would_auto_post).length,
  }
}
export type RulePreview = ReturnType<typeof buildRulePreview>
