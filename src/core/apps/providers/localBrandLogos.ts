import { faviconOf, mediaLogo } from './logoAddresses.ts'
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
): BrandLogoRecord => ({ name, domain, color, logo: faviconOf(domain), ...more })

const plain = 'text-foreground'
const blue = 'text-blue-700 dark:text-blue-400'
const orange = 'text-orange-700 dark:text-orange-400'
const violet = 'text-violet-700 dark:text-violet-400'
const teal = 'text-teal-700 dark:text-teal-400'

/** The makers of models and services that several apps name. */
const records = [
  record('OpenAI', 'openai.com', plain, {
    logo: mediaLogo('6/66/OpenAI_logo_2025_(symbol).svg'),
    invertInDark: true,
  }),
  record('Anthropic', 'anthropic.com', orange),
  record('Google', 'google.com', blue, { logo: mediaLogo('c/c1/Google_"G"_logo.svg') }),
  record('Meta', 'meta.com', blue, {
    logo: mediaLogo('0/05/Meta_Platforms_Inc._logo_(cropped).svg'),
  }),
  record('Mistral', 'mistral.ai', orange),
  record('Stability', 'stability.ai', violet),
  record('Cohere', 'cohere.com', teal),
  record('DeepSeek', 'deepseek.com', blue),
  record('Perplexity', 'perplexity.ai', teal),
  record('xAI', 'x.ai', plain),
  record('ElevenLabs', 'elevenlabs.io', plain),
  record('DeepL', 'deepl.com', blue),
]

export const localBrandLogos: Record<string, BrandLogoRecord> = Object.fromEntries(
  records.map((entry) => [entry.name, entry]),
)

/** Logo files that come with the page, by display name. */
export const localLogoFiles: Record<string, string> = {
  Orvane: orvaneLogo,
  Sharewick: sharewickLogo,
}
