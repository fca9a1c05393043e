/*
 * Reads the rows of a table file as new investors. The fields name the columns, the other headers
 * under which they may come, and the checks on their values; investorOf then turns a record that
 * was read into what is stored. Both use the same lookups for type, stage and warmth, so a word
 * that passes the check is also one that can be translated.
 */
import { fundraiseStages, investorTypes } from '#lib/fundraising/records.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'
import { nameKey } from '#lib/text.ts'
import type { NewInvestor } from '../records/actions.ts'

/**
 * Zero passes: it is an amount like others, and an exported pipeline may hold it.
 */
const notBelowZero = (value: number) => (value < 0 ? 'An amount can’t be below zero.' : undefined)
/**
 * Builds a lookup that finds an id by the id itself, by the id with spaces for underscores, or by
 * its label: “micro_vc” and “micro vc” both lead to micro_vc. Should two ids share a spelling, the
 * later one wins, as the Map keeps the last entry.
 */
const wordOf = (words: Record<string, string>) => {
  const byLabel = new Map(
    Object.entries(words).flatMap(([id, label]) => [
      [nameKey(id), id],
      [nameKey(id.replaceAll('_', ' ')), id],
      [nameKey(label), id],
    ]),
  )
  return (text: string) => byLabel.get(nameKey(text))
}
const typeOf = wordOf(investorTypes)
/**
 * The stages are a list, so they are first made into the record of ids and labels that wordOf
 * takes.
 */
const stageOf = wordOf(Object.fromEntries(fundraiseStages.map(({ id, label }) => [id, label])))
const warmthOf = wordOf({ hot: 'Hot', warm: 'Warm', cold: 'Cold' })
/**
 * An empty cell passes here and gets its default in investorOf. A word that is not found is
 * reported, so that it doesn't quietly become the default.
 */
const known = (read: (text: string) => string | undefined, what: string) => (text: string) =>
  text && !read(text) ? `There is no such ${what}.` : undefined

/** The columns of an exported pipeline, and what other programs call them. */
export const investorFileFields = [
  { key: 'name', label: 'Name', required: true, headers: ['Contact', 'Full name', 'Investor'] },
  { key: 'firm', label: 'Firm', headers: ['Company', 'Fund', 'Organisation', 'Organization'] },
  { key: 'title', label: 'Title', headers: ['Role', 'Position'] },
  { key: 'email', label: 'Email', headers: ['E-mail', 'Mail'] },
  { key: 'type', label: 'Type', check: known(typeOf, 'type') },
  { key: 'stage', label: 'Stage', headers: ['Status'], check: known(stageOf, 'stage') },
  { key: 'warmth', label: 'Warmth', check: known(warmthOf, 'warmth') },
  {
    key: 'fit',
    label: 'Thesis Fit',
    kind: 'number',
    // Here the value is already a number, unlike the text that the form checks.
    check: (value: number) => (value < 0 || value > 100 ? 'From 0 to 100.' : undefined),
  },
  { key: 'min', label: 'Check Min', kind: 'number', check: notBelowZero },
  { key: 'max', label: 'Check Max', kind: 'number', check: notBelowZero },
  { key: 'committed', label: 'Committed', kind: 'number', check: notBelowZero },
  { key: 'wired', label: 'Wired', kind: 'number', check: notBelowZero },
  { key: 'sectors', label: 'Sectors', headers: ['Focus'] },
  { key: 'intro', label: 'Intro Source', headers: ['Introduced by'] },
  { key: 'contact', label: 'Last Contact', kind: 'day' },
  { key: 'next', label: 'Next Follow-Up', kind: 'day' },
  { key: 'tags', label: 'Tags' },
] as const

export type Found = TableRecord<(typeof investorFileFields)[number]>

/**
 * Empty text becomes undefined by “||”, while numbers and days use “??”, so that a score or an
 * amount of 0 is kept. Without a type, stage or warmth the investor is an identified, cold angel,
 * the same as in a new form.
 */
export const investorOf = ({ values }: Found): NewInvestor => ({
  name: values.name,
  firm: values.firm || undefined,
  title: values.title || undefined,
  email: values.email || undefined,
  type: typeOf(values.type) ?? 'angel',
  stage: stageOf(values.stage) ?? 'identified',
  warmth: warmthOf(values.warmth) ?? 'cold',
  thesisFitScore: values.fit ?? undefined,
  checkSizeMin: values.min ?? undefined,
  checkSizeMax: values.max ?? undefined,
  committedAmount: values.committed ?? undefined,
  wiredAmount: values.wired ?? undefined,
  sectorFocus: readTags(values.sectors),
  introSource: values.intro || undefined,
  lastContactDate: values.contact ?? undefined,
  nextFollowUpDate: values.next ?? undefined,
  tags: readTags(values.tags),
})
