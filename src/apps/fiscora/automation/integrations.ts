export const gatewayDocuments = { invoice: 'Invoices', estimate: 'Estimates', receipt: 'Receipts' }
export const storageBackends = { s3: 'S3', gcs: 'Google Cloud Storage' }

/** Any other stored value counts as S3. */
export const readStorage = (stored: unknown): 's3' | 'gcs' => (stored === 'gcs' ? 'gcs' : 's3')
