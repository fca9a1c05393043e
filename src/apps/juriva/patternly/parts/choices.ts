/*
 * Holds the fixed choices for a template's category, difficulty, language and jurisdiction, and
 * turns codes into English names. The lists are built once, as the module loads, so the two
 * Intl.DisplayNames objects must stand above the options that need them.
 */
import type { Option } from '#core/ui/Select.tsx'

const categories = {
  business: 'Business and sales',
  confidentiality: 'Confidentiality',
  corporate: 'Company and shareholders',
  employment: 'Employment',
  intellectual_property: 'Intellectual property',
  letters: 'Letters and notices',
  privacy: 'Privacy and data',
  property: 'Property and leases',
  other: 'Other',
}

const difficulties = { simple: 'Simple', standard: 'Standard', advanced: 'Advanced' }

/**
 * Languages are offered in this very order; places are sorted by name further down.
 */
const codes = 'en de fr es it pt nl pl sv da fi nb cs ro hu el tr uk ru ar he hi ja ko zh'.split(
  ' ',
)
const places =
  'US GB IE CA AU NZ DE AT CH FR BE LU NL ES PT IT PL SE DK FI NO CZ RO HU GR TR UA IL AE IN SG HK JP KR CN BR MX ZA'.split(
    ' ',
  )
const languages = new Intl.DisplayNames('en', { type: 'language' })
const countries = new Intl.DisplayNames('en', { type: 'region' })

/**
 * Intl throws a RangeError on a malformed code, such as "e", and the code itself is then shown.
 */
export const languageName = (code: string) => {
  try {
    return languages.of(code) ?? code
  } catch {
    return code
  }
}
export const countryName = (code: string) => {
  try {
    return countries.of(code) ?? code
  } catch {
    return code
  }
}

const optionsOf = (labels: Record<string, string>): Option[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

export const categoryOptions = optionsOf(categories)
export const difficultyOptions = optionsOf(difficulties)
export const languageOptions: Option[] = codes.map((value) => ({
  value,
  label: languageName(value),
}))
/**
 * Named first and sorted after, so DE stands under G, as Germany.
 */
export const jurisdictionOptions: Option[] = places
  .map((value) => ({ value, label: countryName(value) }))
  .sort((a, b) => a.label.localeCompare(b.label))

/**
 * Null, like an id that isn't listed, comes out as "Other".
 */
export const categoryName = (id: string | null) =>
  categories[id as keyof typeof categories] ?? categories.other
