import { saveSetting } from './records/settings.ts'

export { RatesButton } from './parts/RatesButton.tsx'
export { useCompanyCurrency } from './records/companyCurrency.ts'
export { linkToDeal, useDealChoices } from './records/dealLinks.ts'

/** The currency in which a workspace adds up what it sells, buys and agrees on. */
export const saveSumCurrency = (workspaceId: string, code: string) =>
  saveSetting(workspaceId, 'currency', code)
