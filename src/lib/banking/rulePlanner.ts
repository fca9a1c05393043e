import { type BankRule, matchesBankRule, type RuleActions, type RuledTxn } from './bankRules.ts'

/** The rule that a line goes by: the lowest priority, then the first by name. */
export function pickRuleForTxn<Rule extends BankRule>(
  rules: readonly Rule[],
  txn: RuledTxn,
): Rule | null {
  let best: Rule | null = null
  for (const rule of rules) {
    if (!rule.is_active || !matchesBankRule(rule, txn)) continue
    const isBetter =
      !best ||
      rule.priority < best.priority ||
      (rule.priority === best.priority && rule.name.localeCompare(best.name) < 0)
    if (isBetter) best = rule
  }
  return best
}

export const isOpenForRules = ({ status }: RuledTxn) =>
  status === 'uncategorized' || status === 'ai_suggested'

interface RulePlan<Txn extends RuledTxn> {
  items: { txn: Txn; rule: BankRule; actions: RuleActions }[]
  hitsByRule: Record<string, number>
  unmatched: Txn[]
}

export function planRuleApplications<Txn extends RuledTxn>(
  rules: readonly BankRule[],
  txns: readonly Txn[],
): RulePlan<Txn> {
  const plan: RulePlan<Txn> = { items: [], hitsByRule: {}, unmatched: [] }
  for (const txn of txns.filter(isOpenForRules)) {
    const rule = pickRuleForTxn(rules, txn)
    if (!rule?.actions.contra_account_id) {
      plan.unmatched.push(txn)
      continue
    }
    plan.items.push({ txn, rule, actions: rule.actions })
    plan.hitsByRule[rule.id] = (plan.hitsByRule[rule.id] ?? 0) + 1
  }
  return plan
}
