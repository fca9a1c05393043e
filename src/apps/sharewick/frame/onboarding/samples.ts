/** What `samples/openSampleCompany.ts` offers. */
export interface SampleCompanies {
  samples: readonly { key: string; title: string; description: string }[]
  /** Fills a new company of the workspace with the sample's records and gives its id. */
  openSampleCompany: (key: string, workspaceId: string) => Promise<{ id: string }>
}

const [load] = Object.values(
  import.meta.glob<SampleCompanies>('../../samples/openSampleCompany.ts'),
)

/** Loads the sample companies; nothing while there are none. */
export const loadSamples = load
