import { roundTo } from '#lib/number.ts'
import type { JsonObject } from '#lib/read.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { readFinite } from '#lib/templates/formatValue.ts'
import { collectVariableKeys } from '#lib/templates/resolveVariables.ts'
import type { FieldValues, VariableRegistry } from '#lib/templates/variable.ts'
import type { StudioDraft } from '../template.ts'
import type { CompanyProfile } from './capTableAutofill.ts'

/** Every field that a draft prints, in its text or below a signature. */
export const usedKeys = ({
  body,
  signatureParties,
}: Pick<StudioDraft, 'body' | 'signatureParties'>) => [
  ...new Set([
    ...collectVariableKeys(body),
    ...signatureParties.flatMap(({ nameKey, signerKey, titleKey, entityKey }) =>
      [nameKey, signerKey, titleKey, entityKey].filter((key) => key !== undefined),
    ),
  ]),
]

/** What counts for each field: its value, or what it is unless somebody says otherwise. */
export const effectiveValues = (registry: VariableRegistry, values: FieldValues): FieldValues => ({
  ...Object.fromEntries(
    Object.values(registry).flatMap((variable) =>
      variable?.default_value === undefined ? [] : [[variable.key, variable.default_value]],
    ),
  ),
  ...values,
})

/** Facts that a company types once and its next agreements begin with. */
const lastingKeys = [
  'company_entity_type',
  'company_address',
  'company_email',
  'company_number',
  'company_signer_name',
  'company_signer_title',
  'plan_name',
  'bank_name',
  'bank_account_name',
  'bank_account_number',
  'bank_swift_iban',
]

/** The latest of those facts, from the drafts that were changed last. */
export function lastingValues(drafts: readonly { context: FieldValues; updated_at: string }[]) {
  const latest = [...drafts].sort((a, b) => b.updated_at.localeCompare(a.updated_at))
  return Object.fromEntries(
    lastingKeys.flatMap((key) => {
      const found = latest.map(({ context }) => readFilled(context[key])).find(Boolean)
      return found ? [[key, found]] : []
    }),
  ) as Record<string, string>
}

/** How the company appears: as in its latest drafts, and with the signer of its grant agreements. */
export const profileFrom = (lasting: Record<string, string>, meta: JsonObject): CompanyProfile => ({
  address: lasting.company_address,
  email: lasting.company_email,
  number: lasting.company_number,
  signerName:
    lasting.company_signer_name ?? readFilled(readObject(meta.grant_signing).board_signer_name),
  signerTitle: lasting.company_signer_title,
})

type Priced = Pick<StudioDraft, 'context' | 'machineFilledKeys'>

/** Keeps a total at shares times price for as long as nobody types another. */
export function withTotal<Draft extends Priced>(draft: Draft, keys: readonly string[]): Draft {
  const { context, machineFilledKeys = [] } = draft
  const parts = ['share_count', 'price_per_share', 'purchase_amount']
  if (!parts.every((key) => keys.includes(key))) return draft
  const shares = readFinite(context.share_count)
  const price = readFinite(context.price_per_share)
  const isOpen = !context.purchase_amount || machineFilledKeys.includes('purchase_amount')
  if (!shares || !price || !isOpen) return draft
  return {
    ...draft,
    context: { ...context, purchase_amount: roundTo(shares * price, 2) },
    machineFilledKeys: [...new Set([...machineFilledKeys, 'purchase_amount'])],
  }
}
