import { competitorDomains } from './competitorDomains.ts'
import { knownLogos, logoFileOf } from './knownLogos.ts'
import { faviconOf } from './logoAddresses.ts'
import orvaneLogo from './logos/orvane.svg'
import sharewickLogo from './logos/sharewick.svg'

export interface BrandLogoRecord {
  domain: string
  logo: string
  name: string
  /** The name's text colour in the light and in the dark theme. */
  color: string
  /** A dark logo on a transparent ground is turned light in the dark theme, and the other way round. */
  invertInLight?: boolean
  invertInDark?: boolean
  /** A light logo that needs a dark ground in both themes. */
  darkBg?: boolean
  /** The logo that the workspace chose is not used. */
  skipOverride?: boolean
  /** The icon that was fetched for the domain is not used. */
  skipRetrivo?: boolean
}

const record = (
  name: string,
  domain: string,
  color: string,
  more: Partial<BrandLogoRecord> = {},
): BrandLogoRecord => {
  const file = logoFileOf(name)
  return {
    name,
    domain,
    color,
    logo: file ?? faviconOf(domain),
    // Drawn in one colour, which is black in a picture.
    ...(file && knownLogos[name]?.startsWith('simple-icons:') && { invertInDark: true }),
    ...more,
  }
}

const plain = 'text-foreground'
const blue = 'text-blue-700 dark:text-blue-400'
const orange = 'text-orange-700 dark:text-orange-400'
const violet = 'text-violet-700 dark:text-violet-400'
const teal = 'text-teal-700 dark:text-teal-400'

/** The makers of models and services that several apps name. */
const makers = [
  record('OpenAI', 'openai.com', plain, { invertInDark: true }),
  record('Anthropic', 'anthropic.com', orange, { invertInDark: true }),
  record('Google', 'google.com', blue),
  record('Meta', 'meta.com', blue),
  record('Mistral', 'mistral.ai', orange),
  record('Stability', 'stability.ai', violet),
  record('Cohere', 'cohere.com', teal),
  record('DeepSeek', 'deepseek.com', blue),
  record('Perplexity', 'perplexity.ai', teal),
  record('xAI', 'x.ai', plain, { invertInDark: true }),
  record('ElevenLabs', 'elevenlabs.io', plain, { invertInDark: true }),
  record('DeepL', 'deepl.com', blue),
]

/** The tools that the suite's apps are compared with: what was fetched for their domain isn't used. */
const tools = Object.entries(competitorDomains).map(([name, domain]) =>
  record(name, domain, plain, { skipRetrivo: true }),
)

export const localBrandLogos: Record<string, BrandLogoRecord> = Object.fromEntries(
  [...makers, ...tools].map((entry) => [entry.name, entry]),
)

/** Ends the name of a stored copy of the logo that comes along. */
export const copySign = '--known'

/** Whether an address shows the logo that comes along, which is turned where its ground is dark. */
export const isKnownLogo = (provider: string, address: string | undefined): boolean =>
  address !== undefined &&
  (address === localBrandLogos[provider]?.logo || address.includes(`${copySign}.svg`))

/** Logo files that come with the page, by display name. */
export const localLogoFiles: Record<string, string> = {
  Orvane: orvaneLogo,
  Sharewick: sharewickLogo,
}
