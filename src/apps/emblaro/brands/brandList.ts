/*
 * Builds the list of brands for which a logo can be chosen, once, when the module loads. Three
 * sources are merged by name, each brand gets a category and a default logo address, and the
 * result is sorted. A workspace's own names are appended later by withOwnBrands, which leaves the
 * shared list untouched.
 */
import { competitorDomains } from '#core/apps/providers/competitorDomains.ts'
import { logoFileOf } from '#core/apps/providers/knownLogos.ts'
import { localBrandLogos, localLogoFiles } from '#core/apps/providers/localBrandLogos.ts'
import { faviconOf } from '#core/apps/providers/logoAddresses.ts'
import { makerDomain } from '#desktop/origins.ts'

/**
 * The order here doesn't reach the screen, since the list is sorted by category name. The type
 * below is derived from these entries, so a new category has to be added here first.
 */
export const brandCategories = [
  'AI & ML',
  'Communication',
  'Social Media',
  'Video & Meetings',
  'Dev & PM',
  'Design',
  'Notes & Docs',
  'Presentations',
  'Spreadsheets & Forms',
  'Cloud Storage',
  'Scheduling',
  'Automation',
  'Analytics',
  'CRM & Marketing',
  'Meetings',
  'Translation',
  'eSign & Contracts',
  'Proposals',
  'Assessment',
  'Payments',
  'E-commerce',
  'Email Infrastructure',
  'Cloud & Infra',
  'HR & People',
  'Finance',
  'Cap Table',
  'VC & Deal Flow',
  'Identity & Access',
  'Social',
  'Google',
  'Microsoft',
  'Apple',
  'Other',
] as const
export type BrandCategory = (typeof brandCategories)[number]

export interface BrandListEntry {
  name: string
  /** May be empty, like the address. */
  domain: string
  /**
   * Empty when neither a logo nor a domain is known.
   */
  logoUrl: string
  category: BrandCategory
}

/**
 * A brand named nowhere here falls under Other. Names must match those of the sources exactly,
 * capitals included.
 */
const members: Partial<Record<BrandCategory, string[]>> = {
  'AI & ML': [
    'Anthropic',
    'Cohere',
    'DeepSeek',
    'ElevenLabs',
    'Grammarly',
    'Jasper',
    'Meta',
    'Mistral',
    'OpenAI',
    'Orvane',
    'Perplexity',
    'Stability',
    'xAI',
  ],
  Communication: ['Intercom', 'Slack', 'Zendesk', 'Help Scout'],
  'Video & Meetings': ['Zoom'],
  'Dev & PM': ['Asana', 'GitHub', 'Linear', 'Trello'],
  Design: ['Canva', 'Figma', 'FigJam', 'Miro'],
  'Notes & Docs': ['Notion'],
  'Spreadsheets & Forms': ['Airtable', 'Typeform'],
  'Cloud Storage': ['Dropbox'],
  Scheduling: ['Calendly'],
  Automation: ['Zapier'],
  'CRM & Marketing': ['HubSpot', 'Mailchimp', 'Pipedrive', 'Salesforce'],
  Translation: ['DeepL'],
  'eSign & Contracts': ['DocuSign'],
  Proposals: ['PandaDoc'],
  Payments: ['Stripe'],
  Finance: ['QuickBooks', 'Xero'],
  'Cap Table': ['Carta', 'Pulley'],
  Google: ['Google', 'Google Docs', 'Google Sheets'],
  Microsoft: ['Microsoft 365'],
}
/**
 * Turns the table round, from category to names into name to category. A name entered under two
 * categories would keep the later one.
 */
const categoryOf = new Map(
  Object.entries(members).flatMap(([category, names]) =>
    names.map((name) => [name, category as BrandCategory]),
  ),
)

/**
 * These come first in the merge, so their domain and logo win over an entry of the same name from
 * the other sources.
 */
const extraBrands = [
  { name: 'Grammarly', domain: 'grammarly.com' },
  { name: 'Jasper', domain: 'jasper.ai' },
  { name: 'Orvane', domain: makerDomain },
].map((brand) => ({ ...brand, logoUrl: localLogoFiles[brand.name] ?? faviconOf(brand.domain) }))

/**
 * Tries the known logo file, then the local one, then the brand's own logo, and last the favicon
 * of its domain. The own logo is tested with || because an empty string must fall through too;
 * with an empty domain as well, the result is empty.
 */
const logoOf = (name: string, domain: string, own = ''): string =>
  logoFileOf(name) ?? localLogoFiles[name] ?? (own || (domain && faviconOf(domain)))

export function buildBrandList(): BrandListEntry[] {
  // Orvane already has its entry among extraBrands, and the other two names are left out of this
  // source.
  const known = Object.values(localBrandLogos)
    .filter(({ name }) => !['Orvane', 'Orvane Team', 'Community'].includes(name))
    .map(({ name, domain, logo }) => ({ name, domain, logoUrl: logoOf(name, domain, logo) }))
  const compared = Object.entries(competitorDomains).map(([name, domain]) => ({
    name,
    domain,
    logoUrl: logoOf(name, domain),
  }))
  // The first entry for a name stays. Grammarly, for example, is taken from extraBrands, and a
  // later Grammarly from known or compared is skipped.
  const byName = new Map<string, BrandListEntry>()
  for (const brand of [...extraBrands, ...known, ...compared]) {
    if (byName.has(brand.name)) continue
    byName.set(brand.name, { ...brand, category: categoryOf.get(brand.name) ?? 'Other' })
  }
  // Sorted by category, then by name, so the board gets its groups and their tiles in alphabetical
  // order.
  return [...byName.values()].sort(
    (a, b) => a.category.localeCompare(b.category) || a.name.localeCompare(b.name),
  )
}

export const brandList: readonly BrandListEntry[] = buildBrandList()

/**
 * A set, so that isListed needn't walk the list for each name. The match is exact: a name in other
 * capitals counts as unlisted.
 */
const listed = new Set(brandList.map(({ name }) => name))
export const isListed = (name: string): boolean => listed.has(name)

/** The list, and after it what a workspace gave a logo beyond it, such as its customers. */
export const withOwnBrands = (chosen: Iterable<string>): BrandListEntry[] => [
  ...brandList,
  ...[...chosen]
    .filter((name) => !isListed(name))
    .sort((a, b) => a.localeCompare(b))
    .map((name) => ({ name, domain: '', logoUrl: '', category: 'Other' as const })),
]
