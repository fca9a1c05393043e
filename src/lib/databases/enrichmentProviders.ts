export interface EnrichmentProvider {
  id: string
  name: string
  type: 'ai' | 'builtin' | 'api' | 'connector'
  requiresKey: boolean
  /** The backend's setting that holds its key. */
  secretName?: string
  description: string
  creditsPerCall: number
  /** Calls of one minute. */
  rateLimit?: number
}

const ai = (id: string, name: string, creditsPerCall: number, description: string) =>
  ({ id, name, type: 'ai', requiresKey: false, description, creditsPerCall }) as const
const builtin = (id: string, name: string, description: string) =>
  ({ id, name, type: 'builtin', requiresKey: false, description, creditsPerCall: 0 }) as const

/** What can fill a column of a tab, with its price per row. */
export const enrichmentProviderCatalogue: readonly EnrichmentProvider[] = [
  ai('ai_research', 'AI Web Research', 1, 'AI-powered web research using Orvane AI'),
  ai('ai_pattern', 'AI Pattern Match', 0.2, 'Generate emails using common patterns'),
  ai('ai_classify', 'AI Classifier', 0.2, 'Classify text into categories'),
  ai('ai_extract', 'AI Extractor', 0.3, 'Extract structured data from text'),
  ai('ai_generate', 'AI Generator', 0.5, 'Generate text based on context'),
  ai('ai_summarize', 'AI Summarizer', 0.3, 'Summarize long text'),
  ai('ai_sentiment', 'AI Sentiment', 0.2, 'Analyze sentiment of text'),
  ai('ai_search', 'AI Web Search', 1, 'Search the web using AI'),
  ai('ai_verify', 'AI Verification', 0.3, 'AI-powered verification'),
  builtin('email_syntax', 'Email Syntax Check', 'Validate email format using regex'),
  builtin('phone_syntax', 'Phone Syntax Check', 'Validate phone number format'),
  builtin('domain_check', 'Domain Check', 'Validate domain format'),
  {
    id: 'clearbit_logo',
    name: 'Clearbit Logo',
    type: 'api',
    requiresKey: false,
    description: 'Free company logo API',
    creditsPerCall: 0,
  },
  {
    id: 'hunter',
    name: 'Hunter',
    type: 'api',
    requiresKey: true,
    secretName: 'HUNTER_API_KEY',
    description: 'Email finder and verifier',
    creditsPerCall: 1,
    rateLimit: 50,
  },
  {
    id: 'firecrawl',
    name: 'Firecrawl',
    type: 'connector',
    requiresKey: true,
    secretName: 'FIRECRAWL_API_KEY',
    description: 'Website scraping via connector',
    creditsPerCall: 0.5,
  },
]

export const findProvider = (id: string): EnrichmentProvider | undefined =>
  enrichmentProviderCatalogue.find((provider) => provider.id === id)
