import { writeFigure } from '#core/ui/notation.ts'
import { MATCH_CONFIDENCE, stakeholderMatcher } from '#lib/compare/matchStakeholder.ts'
import { sum } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import type { OptionGrant } from '../../records/grants.ts'
import type { FundingRound } from '../../records/rounds.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import { recordedHoldingFinder, shareClassFinder } from '../sameHolding.ts'
import type { EntityKind, Imported, ProviderEntities, ProviderPayload } from './providerExports.ts'

/** What the company has already. */
export interface CompanyRecords {
  shareClasses: readonly ShareClass[]
  shareholders: readonly Shareholder[]
  rounds: readonly FundingRound[]
  grants: readonly OptionGrant[]
}

/** Whether a holder or grant that may be one of the company's is. */
export type Decisions = ReadonlyMap<string, 'same' | 'new'>

/** Each sheet counts its own rows. */
export const decisionKey = (kind: EntityKind, row: number): string => `${kind} ${row}`

/** What becomes of a record that may be one of the company's. */
function fateOf(decisions: Decisions, kind: EntityKind, { row }: { row: number }) {
  const decided = decisions.get(decisionKey(kind, row))
  return decided ? (decided === 'same' ? 'dup' : 'new') : 'unsure'
}

export interface PlannedRecord<Entity> {
  record: Imported<Entity>
  is: 'new' | 'dup' | 'unsure'
  /** In words: who it is, or may be. */
  note?: string
  /** The company's class that a holder's class text means. */
  classId?: string
}

export type ImportPlan = { [kind in EntityKind]: PlannedRecord<ProviderEntities[kind]>[] }

/** What an import will add and skip, and where someone has to decide. Nothing is stored yet. */
export function planImport(
  payload: ProviderPayload,
  known: CompanyRecords,
  decisions: Decisions,
): ImportPlan {
  const classOf = shareClassFinder(known.shareClasses)
  const findHolding = recordedHoldingFinder(known.shareholders)
  const roundNames = new Set(known.rounds.map(({ name }) => nameKey(name)))
  const lines = new Set<string>()

  return {
    shareClasses: payload.shareClasses.map((record) => ({
      record,
      is: classOf(record.name) ? 'dup' : 'new',
    })),
    rounds: payload.rounds.map((record) => {
      if (roundNames.has(nameKey(record.name))) return { record, is: 'dup' }
      // One that was renamed since still raised the same money on the same day.
      const likely = known.rounds.find(
        (round) =>
          record.raised_amount > 0 &&
          round.round_date === record.round_date &&
          Number(round.raised_amount) === record.raised_amount,
      )
      return likely
        ? { record, is: fateOf(decisions, 'rounds', record), note: likely.name }
        : { record, is: 'new' }
    }),
    shareholders: payload.shareholders.map((record) => {
      const classId = classOf(record.share_class_name)
      const { name, email, share_class_name: className, shares, invested_amount: invested } = record
      const line = JSON.stringify([
        nameKey(name),
        email && nameKey(email),
        className,
        shares,
        invested,
      ])
      const isRepeated = lines.has(line)
      lines.add(line)
      // A class that the company doesn't have yet can hold none of its holders.
      const found = findHolding(
        { name, email, classId: className ? (classId ?? className) : undefined },
        shares,
      )
      const fate = fateOf(decisions, 'shareholders', record)
      const likely = found.is === 'new' ? undefined : found.holding
      const base = { record, ...(classId && { classId }) }
      if (isRepeated && fate !== 'new') return { ...base, is: 'dup', note: 'Twice in the file' }
      if (!likely) return { ...base, is: 'new' }
      const held = `${likely.name}, ${writeFigure(likely.shares)} shares`
      return { ...base, is: fate === 'unsure' && found.is === 'same' ? 'dup' : fate, note: held }
    }),
    grants: planGrants(payload.grants, known.grants, decisions),
  }
}

type ImportedGrant = Imported<ProviderEntities['grants']>

/** A grant that was corrected since, or put away, is still the one that an older list names. */
function planGrants(
  records: readonly ImportedGrant[],
  grants: readonly OptionGrant[],
  decisions: Decisions,
): PlannedRecord<ProviderEntities['grants']>[] {
  const findRecipient = stakeholderMatcher(
    grants.map((grant) => ({ name: grant.recipient_name, email: grant.recipient_email, grant })),
  )
  const taken = new Set<string>()
  const take = (record: ImportedGrant, fits: (grant: OptionGrant) => boolean) => {
    const found = findRecipient(
      { name: record.recipient_name, email: record.recipient_email },
      { topN: 100, minConfidence: MATCH_CONFIDENCE.SAME },
    ).alternatives.find(({ candidate: { grant } }) => !taken.has(grant.id) && fits(grant))
    if (found) taken.add(found.candidate.grant.id)
    return found?.candidate.grant
  }
  const isSameDay = (grant: OptionGrant, record: ImportedGrant) =>
    grant.grant_date === record.grant_date
  const isAsLarge = (grant: OptionGrant, record: ImportedGrant) =>
    Number(grant.shares_granted) === record.shares_granted &&
    Number(grant.strike_price) === record.strike_price

  const same = records.map((record) =>
    take(
      record,
      (grant) => !grant.archived_at && isSameDay(grant, record) && isAsLarge(grant, record),
    ),
  )
  return records.map((record, i) => {
    if (same[i]) return { record, is: 'dup' }
    const likely = take(record, (grant) => isSameDay(grant, record) || isAsLarge(grant, record))
    if (!likely) return { record, is: 'new' }
    const note = `${likely.recipient_name}, ${writeFigure(likely.shares_granted)} options`
    return { record, is: fateOf(decisions, 'grants', record), note }
  })
}

export const countPlan = (list: readonly { is: PlannedRecord<unknown>['is'] }[]) => ({
  total: list.length,
  new: list.filter(({ is }) => is === 'new').length,
  dup: list.filter(({ is }) => is === 'dup').length,
})

/** Classes whose holders in the file don't add up to the shares that it says are issued. */
export function classesThatDisagree({ shareClasses, shareholders }: ProviderPayload): string[] {
  return shareClasses.flatMap(({ name, issued_shares: issued, class_type: type }) => {
    const held = sum(
      shareholders
        .filter(({ share_class_name: of }) => of && nameKey(of) === nameKey(name))
        .map(({ shares }) => shares),
    )
    if (type === 'option_pool' || issued === 0 || held === 0 || issued === held) return []
    const [says, adds] = [issued, held].map((shares) => writeFigure(shares))
    return [`${name}: the file says ${says} shares are issued, and its holders have ${adds}.`]
  })
}
