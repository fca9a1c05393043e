const feed = (id: string, name: string) => ({ id, name, status: 'disconnected' })
const gateway = (id: string, name: string) => ({
  id,
  name,
  enabled: false,
  default_for: [] as string[],
})
const app = (id: string, label: string, enabled: boolean) => ({ id, label, enabled })

export const integrationDefaults = {
  bank_feeds: [feed('plaid', 'Plaid'), feed('yodlee', 'Yodlee'), feed('truelayer', 'TrueLayer')],
  gateways: [gateway('stripe', 'Stripe'), gateway('paddle', 'Paddle'), gateway('paypal', 'PayPal')],
  cross_apps: [
    app('daymark', 'Daymark - book payment reminders', true),
    app('postara', 'Postara - send branded emails', true),
    app('inkseal', 'Inkseal - sign quotes and contracts', false),
    app('pactora', 'Pactora - attach engagement letters', false),
    app('crewden', 'Crewden - sync employees and payroll', false),
  ],
  storage_backend: 's3',
}

export const gatewayDocuments = { invoice: 'Invoices', estimate: 'Estimates', receipt: 'Receipts' }
export const storageBackends = { s3: 'S3', gcs: 'Google Cloud Storage' }

/** Any other stored value counts as S3. */
export const readStorage = (stored: unknown): 's3' | 'gcs' => (stored === 'gcs' ? 'gcs' : 's3')
