/*
 * Finds contacts, deals and company names that may mean the same thing, along with stale deals and
 * contacts no deal mentions; it only reports and changes no record. Each search goes from sure
 * signs to weak ones: items with an equal key are grouped first, and only what is left is compared
 * letter by letter, so that an item lands in one group at most. As comparing is costly, cheap
 * bounds on the distance go before the real one. Counts of letters are cached across calls.
 */
import { levenshteinDistance } from '../compare/similarity.ts'
import { type Activity, type Contact, type Deal, halfUp, timeOf } from './deal.ts'
import { normalizeCompanyName, normalizeContactName } from './names.ts'

export interface DuplicateGroup<Item> {
  id: string
  /** The record that is suggested to stay. */
  primaryId: string
  items: Item[]
  matchReason: string
  confidence: 'high' | 'medium' | 'low'
  /**
   * Orders the groups. Equal keys give 75 to 95, and similar spellings 65 at most, so guesses come
   * after sure matches.
   */
  score: number
}

/** One way in which a company's name is written. */
export interface CompanyVariant {
  name: string
  normalizedName: string
  dealCount: number
  contactCount: number
  totalValue: number
  dealIds: string[]
  contactIds: string[]
}

export type ComparedContact = Pick<Contact, 'id' | 'name' | 'email' | 'company'> & {
  phone?: string
}
export type ComparedDeal = Pick<Deal, 'id' | 'title' | 'companyName' | 'value' | 'pipelineId'>

export function similarityRatio(a: string, b: string): number {
  // Two empty texts have to be caught here, or the division below would be 0 by 0.
  if (!a && !b) return 1
  if (!a || !b) return 0
  // "jon smith" and "john smith" are one change apart and the longer has 10 letters, so this gives
  // 0.9.
  return 1 - levenshteinDistance(a, b) / Math.max(a.length, b.length)
}

/**
 * Lives as long as the module. The arrays in it are handed out themselves, so nobody may write to
 * them.
 */
const letters = new Map<string, Uint8Array>()

/** How often each letter stands in a text, roughly: some share a place. */
function lettersOf(text: string): Uint8Array {
  let counts = letters.get(text)
  if (!counts) {
    // Keeps the memory bounded. Losing the counts costs only time, as they are made again when
    // needed.
    if (letters.size > 50_000) letters.clear()
    counts = new Uint8Array(32)
    // The low five bits choose the place, so "a" and "A" share one. Sharing can hide a difference
    // but never invent one, which keeps the bound below the true distance.
    for (let i = 0; i < text.length; i += 1) counts[text.charCodeAt(i) & 31]! += 1
    letters.set(text, counts)
  }
  return counts
}

/** At least so many letters must change. Far cheaper than the distance, it rules out nearly all pairs. */
function leastDistance(a: string, b: string): number {
  const [ofA, ofB] = [lettersOf(a), lettersOf(b)]
  let more = 0
  let less = 0
  for (let i = 0; i < 32; i += 1) {
    const difference = ofA[i]! - ofB[i]!
    if (difference > 0) more += difference
    else less -= difference
  }
  // A replaced letter shows up on both sides, once as missing and once as extra, so the larger
  // side is the bound and not their sum. "jon smith" and "john smith" have 0 on one side and 1 on
  // the other, which gives 1.
  return Math.max(more, less)
}

/** Which letters a text has, one bit each. */
function maskOf(text: string): number {
  let mask = 0
  for (let i = 0; i < text.length; i += 1) mask |= 1 << (text.charCodeAt(i) & 31)
  return mask
}

function countBits(mask: number): number {
  // Adds up neighbouring bits in pairs, then in fours, then in bytes, and the multiplication
  // gathers the bytes in the topmost one. For binary 1011 the pairs hold 2 and 1, and the sum is
  // 3. The shifts are unsigned because a mask with its highest bit set is negative.
  let rest = mask - ((mask >>> 1) & 0x55555555)
  rest = (rest & 0x33333333) + ((rest >>> 2) & 0x33333333)
  return Math.imul((rest + (rest >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24
}

export function isSimilar(a: string, b: string, threshold: number): boolean {
  // Unlike in similarityRatio, two empty texts are not similar here: nothing written is no sign of
  // sameness.
  if (!a || !b) return false
  const longer = Math.max(a.length, b.length)
  // The distance is at least the difference in length: 8 and 11 letters can't reach 0.8, as 1 - 3
  // / 11 is about 0.73.
  if (1 - Math.abs(a.length - b.length) / longer < threshold) return false
  // The counts are bytes and wrap at 256, which could make a difference look too large and rule
  // out a true match. Longer texts therefore go straight to the real distance.
  if (longer < 256 && 1 - leastDistance(a, b) / longer < threshold) return false
  return similarityRatio(a, b) >= threshold
}

const countryCodes = [
  { length: 11, start: '1' },
  { length: 12, start: '44' },
  { length: 13, start: '49' },
  { length: 12, start: '33' },
  { length: 12, start: '61' },
]

/** The digits that tell two phones apart; none where there are too few. */
export function normalizePhone(phone: string | undefined): string {
  const digits = (phone ?? '').replace(/\D/g, '')
  if (digits.length < 7) return ''
  // A code is cut off only if the whole length fits too, so a ten-digit number that happens to
  // begin with 1 stays as it is.
  const code = countryCodes.find(
    ({ length, start }) => digits.length === length && digits.startsWith(start),
  )
  return code ? digits.slice(code.start.length) : digits
}

/**
 * Sorts the given array itself. Equal scores stay in the order in which they were found.
 */
const byScore = <T>(groups: DuplicateGroup<T>[]) => groups.sort((a, b) => b.score - a.score)

/** Items with a key in common; those without one are left out. */
function sharing<T>(items: readonly T[], keyOf: (item: T) => string): [string, T[]][] {
  // Keeps the order of the input within each group, so the first item, which callers suggest to
  // keep, is the earliest one.
  const held = Map.groupBy(items, keyOf)
  held.delete('')
  return [...held].filter(([, each]) => each.length > 1)
}

/** Walks items in order: each that is left gathers what is similar to it, and to it alone. */
function gather<T>(
  items: readonly T[],
  textOf: (item: T) => string,
  threshold: number,
): { items: T[]; ratio: number }[] {
  const taken = new Set<T>()
  const found: { items: T[]; ratio: number }[] = []
  for (const [i, seed] of items.entries()) {
    const text = textOf(seed)
    if (taken.has(seed) || !text) continue
    // Compared with the seed only, not with each other, so two items in a group may be further
    // apart than the threshold. Only later items are looked at, since earlier ones had their turn
    // as seeds.
    const near = items
      .slice(i + 1)
      .filter((each) => !taken.has(each) && isSimilar(text, textOf(each), threshold))
    if (near.length === 0) continue
    for (const each of [seed, ...near]) taken.add(each)
    // The ratio is that of the first similar item, not of the closest or the average.
    found.push({ items: [seed, ...near], ratio: similarityRatio(text, textOf(near[0]!)) })
  }
  return found
}

export function findDuplicateContacts<C extends ComparedContact>(
  contacts: readonly C[],
): DuplicateGroup<C>[] {
  const groups: DuplicateGroup<C>[] = []
  let rest = contacts
  const take = (items: C[], group: Omit<DuplicateGroup<C>, 'items' | 'primaryId'>) =>
    groups.push({ ...group, items, primaryId: items[0]!.id })
  // Runs between the steps, so that each sees only the contacts no stronger sign has claimed.
  const leaveOut = () => {
    const taken = new Set(groups.flatMap(({ items }) => items))
    rest = contacts.filter((each) => !taken.has(each))
  }

  for (const [key, items] of sharing(rest, ({ email }) => normalizeContactName(email))) {
    const matchReason = `Same email: ${key}`
    take(items, { id: `email-${key}`, matchReason, confidence: 'high', score: 95 })
  }
  leaveOut()
  for (const [key, items] of sharing(rest, ({ phone }) => normalizePhone(phone))) {
    const matchReason = 'Same phone number'
    take(items, { id: `phone-${key}`, matchReason, confidence: 'high', score: 90 })
  }
  leaveOut()
  const place = ({ name, company }: C) => {
    const parts = [normalizeContactName(name), normalizeCompanyName(company)]
    // Both parts are needed. With a name alone, namesakes from nowhere in particular would count
    // as one person.
    return parts.every(Boolean) ? parts.join('|') : ''
  }
  for (const [, items] of sharing(rest, place)) {
    const id = `name-company-${items[0]!.id}`
    take(items, { id, matchReason: 'Same name + company', confidence: 'medium', score: 75 })
  }
  leaveOut()
  // Names are compared only among people of one company, which avoids false matches between
  // strangers and keeps the number of pairs small.
  for (const [, colleagues] of sharing(rest, ({ company }) => normalizeCompanyName(company))) {
    for (const { items, ratio } of gather(
      colleagues,
      (each) => normalizeContactName(each.name),
      0.8,
    )) {
      take(items, {
        id: `fuzzy-${items[0]!.id}`,
        matchReason: `Similar names (${halfUp(ratio * 100)}% match)`,
        confidence: 'low',
        score: halfUp(ratio * 60),
      })
    }
  }
  return byScore(groups)
}

const writtenNames = (names: Iterable<string | undefined>) => {
  // The set drops repeated spellings, so a list with two entries means two different ways of
  // writing.
  const variants = Map.groupBy(new Set(names), normalizeCompanyName)
  variants.delete('')
  return variants as Map<string, string[]>
}

export function findDuplicateCompanies(
  deals: readonly ComparedDeal[],
  contacts: readonly ComparedContact[],
): DuplicateGroup<CompanyVariant>[] {
  // Deals come before contacts, so in a group with an equal key a spelling used in a deal is
  // suggested before one found only in contacts.
  const variants = writtenNames([
    ...deals.map(({ companyName }) => companyName),
    ...contacts.map(({ company }) => company),
  ])
  const dealsOf = Map.groupBy(deals, ({ companyName }) => companyName)
  const contactsOf = Map.groupBy(contacts, ({ company }) => company)
  const summarize = (name: string, normalizedName: string): CompanyVariant => {
    const held = dealsOf.get(name) ?? []
    const people = contactsOf.get(name) ?? []
    return {
      name,
      normalizedName,
      dealCount: held.length,
      contactCount: people.length,
      totalValue: held.reduce((sum, { value }) => sum + value, 0),
      dealIds: held.map(({ id }) => id),
      contactIds: people.map(({ id }) => id),
    }
  }

  const groups: DuplicateGroup<CompanyVariant>[] = []
  const single: string[] = []
  for (const [key, names] of variants) {
    // Only names with a single spelling go on to the fuzzy search; the others already have their
    // group.
    if (names.length < 2) single.push(key)
    else {
      groups.push({
        id: `company-${key}`,
        primaryId: names[0]!,
        items: names.map((name) => summarize(name, key)),
        matchReason: `Similar names: ${names.join(', ')}`,
        confidence: 'high',
        score: 85,
      })
    }
  }

  // By length, so that each looks only at those that can be near enough.
  single.sort((a, b) => a.length - b.length)
  // Uses the same index as the sorted list, so the sorting must be done before. The limit of 0.3
  // below is twice the 0.15 that may differ, as one replaced letter can change two bits.
  const masks = single.map(maskOf)
  const taken = new Set<string>()
  for (const [i, seed] of single.entries()) {
    if (taken.has(seed)) continue
    const near: string[] = []
    for (let j = i + 1; j < single.length; j += 1) {
      const key = single[j]!
      // The list grows in length, so once one is too long, all after it are as well. A seed of 16
      // letters still looks at 18, where the gap of 2 is below 2.7, and stops at 19, where 3 is
      // above 2.85.
      if (key.length - seed.length > 0.15 * key.length) break
      // Each changed letter takes one away and brings one in, at most.
      if (countBits(masks[i]! ^ masks[j]!) > 0.3 * key.length) continue
      if (!taken.has(key) && isSimilar(seed, key, 0.85)) near.push(key)
    }
    if (near.length === 0) continue
    const keys = [seed, ...near]
    for (const key of keys) taken.add(key)
    const names = keys.flatMap((key) => variants.get(key)!)
    const ratio = similarityRatio(seed, near[0]!)
    groups.push({
      id: `fuzzy-company-${seed}`,
      primaryId: names[0]!,
      items: names.map((name) => summarize(name, seed)),
      matchReason: `Fuzzy match (${halfUp(ratio * 100)}%): ${names.join(', ')}`,
      confidence: 'low',
      score: halfUp(ratio * 65),
    })
  }
  return byScore(groups)
}

const exactDeal = ({ pipelineId, title, companyName }: ComparedDeal) => {
  const name = normalizeContactName(title)
  // A deal without a title gets an empty key and is left out. One without a company isn't: equal
  // titles in one pipeline are enough there.
  return name && [pipelineId, name, normalizeCompanyName(companyName)].join('|')
}

export function findDuplicateDeals<D extends ComparedDeal>(
  deals: readonly D[],
): DuplicateGroup<D>[] {
  const groups = sharing(deals, exactDeal).map(
    ([, items]): DuplicateGroup<D> => ({
      id: `deal-exact-${items[0]!.id}`,
      primaryId: items[0]!.id,
      items,
      matchReason: 'Same title + company',
      confidence: 'high',
      score: 90,
    }),
  )
  const taken = new Set(groups.flatMap(({ items }) => items))
  const rest = deals.filter((deal) => !taken.has(deal))
  const place = ({ pipelineId, companyName, title }: D) => {
    const company = normalizeCompanyName(companyName)
    // Last year's licence isn't this year's, and the second phase not the first.
    const numbers = title.match(/\d+/g) ?? []
    // "Licence 2026" and "Licence 2027" get different keys and never meet, though they differ in
    // one letter of twelve. Here a company is required, since similar titles alone say too little.
    return company && [pipelineId, company, ...numbers].join('|')
  }
  for (const [, near] of sharing(rest, place)) {
    for (const { items, ratio } of gather(near, (each) => normalizeContactName(each.title), 0.8)) {
      groups.push({
        id: `deal-fuzzy-${items[0]!.id}`,
        primaryId: items[0]!.id,
        items,
        matchReason: `Similar titles (${halfUp(ratio * 100)}% match)`,
        confidence: 'low',
        score: halfUp(ratio * 60),
      })
    }
  }
  return byScore(groups)
}

/** How many companies are written in two ways or more. */
export const countDuplicateCompanyNames = (
  ofDeals: readonly string[],
  ofContacts: readonly string[],
): number =>
  [...writtenNames([...ofDeals, ...ofContacts]).values()].filter((names) => names.length > 1).length

/**
 * Counts equal keys only, without the costly search for similar titles, so it can be lower than
 * the number of groups found above.
 */
export const countDuplicateDealGroups = (deals: readonly ComparedDeal[]): number =>
  sharing(deals, exactDeal).length

/** Open deals for which nothing was done in so many days, the longest first. */
export function findStaleDeals(
  deals: readonly Deal[],
  activities: readonly Activity[],
  days = 90,
  now = Date.now(),
) {
  // Compared as texts, since there are very many of them.
  const latest = new Map<string, string>()
  for (const activity of activities) {
    const at = timeOf(activity)
    if (at > (latest.get(activity.dealId) ?? '')) latest.set(activity.dealId, at)
  }
  return deals
    .filter(({ outcome }) => outcome === 'open')
    .flatMap(({ id, title, companyName, value, outcome, createdAt }) => {
      const at = latest.get(id)
      const last = at === undefined ? undefined : Date.parse(at)
      // Without any activity the time runs from the creation. An activity planned for the future
      // makes this negative, so such a deal isn't stale.
      const idle = now - (last ?? Date.parse(createdAt))
      // Exactly so many days already count as stale.
      if (idle < days * 86_400_000) return []
      // Empty means that nothing was ever done or planned, while the days are still given.
      const lastActivityDate = last === undefined ? '' : new Date(last).toISOString()
      const daysSinceActivity = Math.floor(idle / 86_400_000)
      return [{ id, title, companyName, value, lastActivityDate, daysSinceActivity, outcome }]
    })
    .sort((a, b) => b.daysSinceActivity - a.daysSinceActivity)
}

/** Contacts that no deal speaks of, by their id or address. */
export function findOrphanedContacts<C extends Pick<Contact, 'id' | 'email'>>(
  contacts: readonly C[],
  deals: readonly Pick<Deal, 'contactId' | 'contactEmail'>[],
): C[] {
  const ids = new Set(deals.map(({ contactId }) => contactId))
  const emails = new Set(deals.map(({ contactEmail }) => normalizeContactName(contactEmail)))
  // Contacts without an address are judged by id alone; otherwise one deal with an empty address
  // could make all of them look mentioned.
  return contacts.filter(
    ({ id, email }) => !ids.has(id) && !(email && emails.has(normalizeContactName(email))),
  )
}
