import { type FunctionHost, requiredEnv } from '../host.ts'

/** Where something of a company stands in the finance app. Whoever keeps several finds the right one open. */
export const financeLink = (host: FunctionHost, companyId: string, place = ''): string =>
  `${requiredEnv(host, 'PAGE_URL')}/fiscora${place && `/${place}`}?company=${companyId}`
