import { bookedDigits } from '../currency.ts'
import { type BankRule, describeCondition, type RuledTxn } from './bankRules.ts'
import { buildBankTxnJournalDraft, type DraftTaxRate } from './journalDraft.ts'
import { planRuleApplications } from './rulePlanner.ts'

/** What automatic posting needs to know beside the line and the rule. */
interface PostingContext {
  banks: ReadonlyMap<string, { account_id: string | null; currency: string; account_name?: string }>
  taxRates: ReadonlyMap<string, DraftTaxRate>
}

export interface RuleRunItem {
  txn_id: string
  rule_id: string
  /** Why the rule took the line, as the screen tells it. */
  reason: string
  lines?: object[]
}

/**
 * What the rules do with the open lines, ready for the database: the page and the server both run it. An
 * item of a rule that posts has no journal lines where they can't be worked out, and counts as failed.
 */
export function planRuleRun(
  rules: readonly BankRule[],
  txns: readonly RuledTxn[],
  { banks, taxRates }: PostingContext,
): RuleRunItem[] {
  const draftLines = (txn: RuledTxn, { actions }: BankRule) => {
    const bank = banks.get(txn.bank_account_id ?? '')
    const taxRate = actions.tax_rate_id ? taxRates.get(actions.tax_rate_id) : undefined
    if (!bank?.account_id || (actions.tax_rate_id && !taxRate)) return undefined
    try {
      return buildBankTxnJournalDraft({
        txn: {
          id: txn.id,
          date: txn.date ?? '',
          description: txn.description,
          reference: txn.reference,
          amount: txn.amount ?? 0,
          txn_type: txn.txn_type ?? '',
          contra_account_id: actions.contra_account_id,
          contact_id: actions.contact_id,
          tax_rate_id: actions.tax_rate_id,
          classification_notes: actions.notes,
        },
        bank_ledger_account_id: bank.account_id,
        currency: bank.currency,
        digits: bookedDigits(bank.currency),
        tax_rate: taxRate,
      }).lines
    } catch {
      return undefined
    }
  }
  return planRuleApplications(rules, txns).items.map(({ txn, rule }) => {
    const lines = rule.auto_create_journal ? draftLines(txn, rule) : undefined
    return {
      txn_id: txn.id,
      rule_id: rule.id,
      reason: rule.conditions
        .map((condition) => describeCondition(condition, (id) => banks.get(id)?.account_name))
        .join(' and '),
      ...(lines && { lines }),
    }
  })
}

export interface RuleRunResult {
  applied: number
  skipped: number
  posted: number
  postFailed: number
  /** The first thing that went wrong. */
  error?: string | null
}

export const noRuleRun: RuleRunResult = { applied: 0, skipped: 0, posted: 0, postFailed: 0 }

export const addRuleRuns = (a: RuleRunResult, b: RuleRunResult): RuleRunResult => ({
  applied: a.applied + b.applied,
  skipped: a.skipped + b.skipped,
  posted: a.posted + b.posted,
  postFailed: a.postFailed + b.postFailed,
  error: a.error ?? b.error,
})

/** So many at a time leave room for whoever else posts. */
export const ruleItemsAtOnce = 100
