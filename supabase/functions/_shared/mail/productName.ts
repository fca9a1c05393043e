import type { FunctionHost } from '../host.ts'

/** What people know this installation by: the suite, or the one app of it that they have. */
export const productName = (host: Pick<FunctionHost, 'env'>): string =>
  host.env('PRODUCT_NAME') || 'Orvane'
