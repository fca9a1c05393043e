import { isEmail } from '#lib/email.ts'
import { toNumber } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import { refusedAmount, refusedCount } from '../tableLimits.ts'
import type { CompanyExtraction } from './companyExtraction.ts'

/** The company as the set-up holds it. */
export interface SetupCompany {
  name: string
  description: string
  /** 0 where nobody has said. */
  authorized_shares: number
  jurisdiction: string
  incorporation_date: string
  par_value: string
}

export interface SetupShareClass {
  id: string
  name: string
  class_type: string
  authorized_shares: string
  price_per_share: string
  votes_per_share: string
  liquidation_preference: string
}

export interface SetupFounder {
  id: string
  name: string
  email: string
  type: string
  shares: string
}

const newId = (): string => crypto.randomUUID()

export const emptyCompany: SetupCompany = {
  name: '',
  description: '',
  authorized_shares: 0,
  jurisdiction: '',
  incorporation_date: '',
  par_value: '',
}

/** What founders usually pay for a share. Investors pay more, so of a preferred class it says nothing. */
export const foundersPrice = '0.0001'

export const newShareClass = (name = '', class_type = 'common', id = newId()): SetupShareClass => ({
  id,
  name,
  class_type,
  authorized_shares: '',
  price_per_share: class_type === 'preferred' ? '' : foundersPrice,
  votes_per_share: '1',
  liquidation_preference: '1.0',
})

export const newFounder = (id = newId()): SetupFounder => ({
  id,
  name: '',
  email: '',
  type: 'founder',
  shares: '',
})

const textOf = (value: unknown) => String(value ?? '').trim()

/** The values that say something, as texts. */
const filled = (values: object) =>
  Object.fromEntries(
    Object.entries(values)
      .map(([key, value]) => [key, textOf(value)] as const)
      .filter(([, text]) => text !== ''),
  )

/**
 * Takes over what a document says. It replaces what was there: the company's values one by one, the lists
 * as a whole. Whoever calls this has asked before typed lists go.
 */
export function applyCompanyExtraction(
  result: CompanyExtraction,
  prevCompany: SetupCompany,
  prevShareClasses: SetupShareClass[],
  prevFounders: SetupFounder[],
  generateId: () => string = newId,
) {
  const { authorized_shares: authorized, ...texts } = result.company ?? {}
  const company: SetupCompany = {
    ...prevCompany,
    ...filled(texts),
    ...(authorized != null && { authorized_shares: toNumber(authorized) }),
  }
  const takeList = <Read extends object, Entry>(
    read: Read[] | undefined,
    previous: Entry[],
    blank: (id: string) => Entry,
  ): Entry[] =>
    read && read.length > 0
      ? read.map((entry) => ({ ...blank(generateId()), ...filled(entry) }))
      : previous
  return {
    company,
    shareClasses: takeList(
      result.share_classes?.map(({ source_snippet: _, source_page: __, ...entry }) => entry),
      prevShareClasses,
      (id) => newShareClass('', 'common', id),
    ),
    founders: takeList(
      result.founders?.map(({ source_snippet: _, source_page: __, ...entry }) => entry),
      prevFounders,
      newFounder,
    ),
  }
}

/** What would be lost if a document replaced the lists. */
export function typedLists(
  shareClasses: readonly SetupShareClass[],
  founders: readonly SetupFounder[],
): string[] {
  const [first] = shareClasses
  const isAsOffered =
    shareClasses.length === 1 &&
    nameKey(first?.name ?? '') === 'common' &&
    !first?.authorized_shares
  return [
    ...(isAsOffered || shareClasses.every(({ name }) => !name.trim()) ? [] : ['share classes']),
    ...(founders.some(({ name, shares }) => name.trim() || shares) ? ['holders'] : []),
  ]
}

export const sharesOf = ({ shares }: Pick<SetupFounder, 'shares'>) =>
  Number.parseInt(shares, 10) || 0

export const founderTotal = (founders: readonly SetupFounder[]) =>
  founders.reduce((total, founder) => total + sharesOf(founder), 0)

/** More shares than the company may issue; without a limit there can't be too many. */
export const exceedsAuthorized = (founders: readonly SetupFounder[], authorized: number) =>
  authorized > 0 && founderTotal(founders) > authorized

/** What the company's tables would refuse, by the name of the field that holds it. */
export function findSetupMistakes(
  shareClasses: readonly SetupShareClass[],
  founders: readonly SetupFounder[],
): Record<string, string | undefined> {
  const check = (text: string, refuses: typeof refusedCount) =>
    text.trim() ? refuses(Number(text)) : undefined
  return Object.fromEntries([
    ...shareClasses.flatMap((each) => [
      [`class.${each.id}.authorized_shares`, check(each.authorized_shares, refusedCount)],
      [`class.${each.id}.price_per_share`, check(each.price_per_share, refusedAmount)],
      [`class.${each.id}.votes_per_share`, check(each.votes_per_share, refusedCount)],
      [
        `class.${each.id}.liquidation_preference`,
        check(each.liquidation_preference, refusedAmount),
      ],
    ]),
    ...founders.flatMap(({ id, name, email, shares }) => [
      [`founder.${id}.name`, !name.trim() && (email || shares) ? 'Who is it?' : undefined],
      [
        `founder.${id}.email`,
        email.trim() && !isEmail(email.trim()) ? 'Not a valid address' : undefined,
      ],
      [`founder.${id}.shares`, check(shares, refusedCount)],
    ]),
  ])
}

/** Whether the set-up may go on from a step: papers, company, needs, share classes, holders. */
export function canAdvanceSetupStep(
  step: number,
  aiResult: CompanyExtraction | undefined,
  reviewState: { unconfirmed: number; total: number },
  company: SetupCompany,
  shareClasses: readonly SetupShareClass[],
  founders: readonly SetupFounder[],
): boolean {
  switch (step) {
    case 0:
      return !aiResult || reviewState.total === 0 || reviewState.unconfirmed === 0
    case 1:
      return company.name.trim() !== ''
    case 3:
      return shareClasses.some(({ name }) => name.trim() !== '')
    case 4:
      return !exceedsAuthorized(founders, company.authorized_shares)
    default:
      return true
  }
}
