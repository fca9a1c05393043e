import { defaultRegion, type RegionCode, regionProfiles } from './regionProfiles.ts'

const aliases = new Map<string, RegionCode>([
  ['usa', 'us'],
  ['united_states', 'us'],
  ['uk', 'uk_eu'],
  ['eu', 'uk_eu'],
  ['europe', 'uk_eu'],
  ['uae', 'middle_east'],
  ['mena', 'middle_east'],
  ['ksa', 'saudi_arabia'],
  ['sa', 'saudi_arabia'],
  ['in', 'india'],
  ['sg', 'sea'],
  ['southeast_asia', 'sea'],
])

const isRegion = (code: string): code is RegionCode => Object.hasOwn(regionProfiles, code)

export function normalizeRegion(value: unknown): RegionCode {
  if (typeof value !== 'string') return defaultRegion
  const code = value.trim().toLowerCase().replace(/[-\s]/g, '_')
  return aliases.get(code) ?? (isRegion(code) ? code : defaultRegion)
}

// Whole words only: Indiana is not in India, and Romania has nothing to do with Oman. The first
// match wins, so Riyadh beats Dubai.
const places: [RegionCode, RegExp][] = [
  ['saudi_arabia', /\b(saudi|ksa|riyadh)\b/],
  ['middle_east', /\b(uae|dubai|abu dhabi|difc|adgm|qatar|kuwait|bahrain|oman|egypt|jordan)\b/],
  ['uk_eu', /\b(united kingdom|uk|england|london|ireland|germany|france|spain|netherlands|eu)\b/],
  ['india', /\b(india|mumbai|bangalore|delhi)\b/],
  ['sea', /\b(singapore|hong kong|indonesia|vietnam|thailand|malaysia|philippines)\b/],
]

/** The region whose list offers this jurisdiction, else the one whose places the text names. */
function regionOf(jurisdiction: string): RegionCode {
  const text = jurisdiction.trim().toLowerCase()
  const offering = Object.values(regionProfiles).find((profile) =>
    profile.jurisdictions.some((name) => name.toLowerCase() === text),
  )
  return offering?.code ?? places.find(([, words]) => words.test(text))?.[0] ?? defaultRegion
}

export function detectRegionDefaults(jurisdiction: string) {
  const { code: region, currency, dateFormat } = regionProfiles[regionOf(jurisdiction)]
  return { region, currency, dateFormat }
}
