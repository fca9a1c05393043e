import { roundTo } from '#lib/number.ts'
import { currencyOfSign } from '#lib/tables/amountCurrency.ts'
import { readTags } from '#lib/tagText.ts'
import { nameKey } from '#lib/text.ts'
import { roundTypes, sectors } from '../records/choices.ts'
import type { FundCompany, FundContact, FundDeal, FundStage } from '../records/records.ts'
import { companyKey, dealKey, isSamePerson, personKey } from '../records/sameRecord.ts'
import type { ImportKind } from './importFields.ts'

const outcomes = ['active', 'invested', 'passed']

/** What was read of a row; numbers are null where the cell is empty. */
type Values = Readonly<Record<string, string | number | null>>

interface Known {
  deals: readonly FundDeal[]
  companies: readonly FundCompany[]
  people: readonly FundContact[]
  stages: readonly FundStage[]
  /** What one unit of other currencies is worth in dollars. */
  rates?: Readonly<Record<string, number>>
}

export interface ImportPlan {
  deals: FundDeal[]
  companies: (Partial<FundCompany> & { id: string; name: string })[]
  people: (Partial<FundContact> & { id: string; name: string })[]
  /** Rows that are here already, or twice in the file. */
  known: string[]
  /** Words that no list of the fund has, and what they become. */
  replaced: Map<string, string>
  /** Deals that the fund has put money in. Their holdings begin with the import. */
  invested: string[]
  /** Other currencies than dollars in which the file has amounts. */
  currencies: Set<string>
}

const text = (value: string | number | null | undefined) => String(value ?? '').trim()
const given = (value: string | number | null | undefined) => text(value) || undefined
const figure = (value: string | number | null | undefined) =>
  typeof value === 'number' ? value : undefined

/**
 * What a file's rows would add: records of its kind, and the companies that they name and that aren't here yet. Whatever
 * is here already is left alone, so that the same file adds nothing when it comes again.
 */
export function buildImportRecords(
  kind: ImportKind,
  rows: readonly Values[],
  { deals, companies, people, stages, rates = {} }: Known,
  now = new Date(),
): ImportPlan {
  const createdAt = now.toISOString()
  const plan: ImportPlan = {
    deals: [],
    companies: [],
    people: [],
    known: [],
    replaced: new Map(),
    invested: [],
    currencies: new Set(),
  }
  const byName = new Map<string, { id: string; name: string }>(
    companies.map((one) => [companyKey(one.name), one]),
  )
  const listed = (value: string, list: readonly string[], usual: string) => {
    if (!value) return usual
    const found = list.find((one) => nameKey(one) === nameKey(value))
    if (!found) plan.replaced.set(value, usual)
    return found ?? usual
  }
  const addCompany = (name: string, more: Partial<FundCompany> = {}) => {
    const company = { id: crypto.randomUUID(), name }
    byName.set(companyKey(name), company)
    plan.companies.push({ ...company, sector: 'Other', stage: 'Seed', createdAt, ...more })
    return company
  }
  /** The company that a row means, also where the row leaves out its legal form. */
  const companyNamed = (name: string, sector?: string) =>
    name ? (byName.get(companyKey(name)) ?? addCompany(name, sector ? { sector } : {})) : undefined

  const knownDeals = new Map(
    [...Map.groupBy(deals, dealKey)].map(([key, own]) => [key, own.map((one) => one.roundType)]),
  )
  const knownPeople = Map.groupBy(people, ({ name }) => personKey(name))
  /** An amount in dollars, whatever the file has it in. */
  const dollars = (amount: string | number | null | undefined, currency: string) => {
    const value = figure(amount)
    const code = currencyOfSign(currency, 'USD') ?? 'USD'
    if (!value || code === 'USD') return value
    plan.currencies.add(code)
    return roundTo(value * (rates[code] ?? 0), 2)
  }

  for (const values of rows) {
    const name = text(values.name)
    const companyName = text(values.companyName)
    if (kind === 'companies') {
      if (byName.has(companyKey(name))) {
        plan.known.push(name)
        continue
      }
      addCompany(name, {
        domain: given(values.domain),
        sector: listed(text(values.sector), sectors, 'Other'),
        stage: given(values.stage) ?? 'Seed',
        headcount: figure(values.headcount) || undefined,
        founded: figure(values.founded) || undefined,
        fundingTotal: dollars(values.fundingTotal, text(values.currency)),
        hq: given(values.hq),
        description: given(values.description),
      })
    } else if (kind === 'people') {
      const email = given(values.email)
      const namesakes = knownPeople.get(personKey(name)) ?? []
      if (namesakes.some((one) => isSamePerson(one, { email, companyName }))) {
        plan.known.push(name)
        continue
      }
      const company = companyNamed(companyName)
      const person = {
        id: crypto.randomUUID(),
        name,
        email,
        phone: given(values.phone),
        title: given(values.title),
        companyId: company?.id,
        companyName: company?.name,
        roleType: given(values.roleType) ?? 'Founder',
        relationshipScore: 50,
        warmth: 'warm',
        notes: given(values.notes),
        tags: [],
      }
      plan.people.push(person)
      knownPeople.set(personKey(name), [...namesakes, person])
    } else {
      const title = text(values.title)
      const roundType = listed(text(values.roundType), roundTypes, 'Seed')
      const key = dealKey({ title, companyName: companyName || 'Unknown' })
      const rounds = knownDeals.get(key) ?? []
      // A row that names no round means the deal that is there.
      if (values.roundType ? rounds.includes(roundType) : rounds.length > 0) {
        plan.known.push(title)
        continue
      }
      knownDeals.set(key, [...rounds, roundType])
      const sector = listed(text(values.sector), sectors, 'Other')
      const company = companyNamed(companyName, sector)
      const first = stages[0]
      const stageName = listed(
        text(values.stage),
        stages.map((stage) => stage.name),
        first?.name ?? '',
      )
      const outcome = listed(text(values.outcome), outcomes, 'active')
      if (outcome === 'invested') plan.invested.push(title)
      plan.deals.push({
        id: crypto.randomUUID(),
        title,
        companyId: company?.id ?? '',
        companyName: company?.name ?? 'Unknown',
        roundType,
        checkSize: dollars(values.checkSize, text(values.currency)) ?? 0,
        valuation: dollars(values.valuation, text(values.currency)) || undefined,
        leadInvestor: /^(yes|ja|true|x)$/i.test(text(values.leadInvestor)),
        stageId: (stages.find((stage) => stage.name === stageName) ?? first)?.id ?? 'sourced',
        probability: figure(values.probability) ?? 10,
        thesisTags: readTags(text(values.thesisTags)),
        memo: given(values.memo),
        icStatus: 'pending',
        outcome,
        createdAt,
        sector,
        contactName: given(values.contactName),
        daysInStage: 0,
      })
    }
  }
  return plan
}
