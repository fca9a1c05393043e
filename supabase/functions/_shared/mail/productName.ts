import type { FunctionHost } from '../host.ts'

/** What people know this installation by: the suite, or the one app of it that they have. */
export const productName = (host: Pick<FunctionHost, 'env'>): string =>
  host.env('PRODUCT_NAME') || 'Orvane'

/** Where all apps are meant, whichever product happens to run the backend. */
export const suiteName = (host: Pick<FunctionHost, 'env'>): string =>
  host.env('SUITE_NAME') || productName(host)
