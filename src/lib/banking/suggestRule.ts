import type { BankRuleInput, RuledTxn } from './bankRules.ts'
import type { ClassifyInput } from './bankTransactions.ts'

/** Words that half of all lines have, and that say nothing of whom the money came from or went to. */
const common = new Set(
  `payment pay paid card debit credit transfer purchase from the and for pos sepa ach direct order standing online
   bank transaction invoice ref reference monthly fee inc ltd llc gmbh date number account deposit withdrawal visa
   mastercard contactless value`
    .split(/\s+/)
    .filter(Boolean),
)

/** The word by which lines like this one are known: the first that is neither common nor a number. */
const keywordOf = (description: string | null | undefined): string | undefined =>
  description
    ?.split(/[^\p{L}\p{N}&'.-]+/u)
    .map((word) => word.replace(/^[.'-]+|[.'-]+$/g, ''))
    .find((word) => word.length >= 3 && !/\d/.test(word) && !common.has(word.toLowerCase()))

/** The rule that would have made this classification. */
export function suggestRuleFromClassification(
  txn: RuledTxn,
  input: ClassifyInput,
): Pick<BankRuleInput, 'name' | 'conditions' | 'actions' | 'bank_account_id'> | null {
  const keyword = keywordOf(txn.description)
  if (!input.contra_account_id || !keyword) return null
  return {
    name: `Auto: ${keyword}`,
    conditions: [
      { field: 'description', op: 'contains', value: keyword, case_sensitive: false },
      { field: 'txn_type', op: 'equals', value: txn.txn_type ?? '' },
    ],
    actions: {
      contra_account_id: input.contra_account_id,
      contact_id: input.contact_id || null,
      tax_rate_id: input.tax_rate_id || null,
      notes: input.notes || null,
    },
    bank_account_id: null,
  }
}
