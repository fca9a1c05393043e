import { localToday } from '#lib/day.ts'
import { poolSize } from '#lib/equity/fullyDiluted.ts'
import { readFilled } from '#lib/read.ts'
import type { FieldValues } from '#lib/templates/variable.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { useEquitySettings } from '../../../frame/settings/useEquitySettings.ts'
import { useGrants } from '../../../records/grants.ts'
import { useRounds } from '../../../records/rounds.ts'
import { useShareClasses } from '../../../records/shareClasses.ts'
import { useShareholders } from '../../../records/shareholders.ts'
import type { DraftSummary } from '../store/drafts.ts'
import type { StudioDraft } from '../template.ts'
import { applyCapTableAutofill, buildCapTableAutofill, withoutStale } from './capTableAutofill.ts'
import { lastingValues, profileFrom, usedKeys, withTotal } from './draftFields.ts'
import { governingLawOf } from './governingLaw.ts'

/** Which record each link of a draft names. */
export const links = {
  shareholder: 'doc_link_shareholder_id',
  transferee: 'doc_link_transferee_id',
  grant: 'doc_link_grant_id',
  round: 'doc_link_round_id',
  shareClass: 'doc_link_share_class_id',
} as const

/** Fills drafts from what the company has on record. */
export function useAutofill(drafts: readonly DraftSummary[]) {
  const { company, companyId, settings } = useEquity()
  const { meta } = useEquitySettings(companyId)
  const { shareholders, query: holderQuery } = useShareholders(companyId)
  const { shareClasses, query: classQuery } = useShareClasses(companyId)
  const { grants } = useGrants(companyId)
  const { rounds } = useRounds(companyId)

  function fill(draft: StudioDraft, more: { shareholder?: (typeof shareholders)[number] } = {}) {
    const linked = <Row extends { id: string }>(rows: readonly Row[], link: string) =>
      rows.find(({ id }) => id === readFilled(draft.context[link]))
    const picked = {
      shareholder: more.shareholder ?? linked(shareholders, links.shareholder),
      transferee: linked(shareholders, links.transferee),
      grant: linked(grants, links.grant),
      round: linked(rounds, links.round),
      shareClass: linked(shareClasses, links.shareClass),
    }
    const { jurisdiction } = company
    const lasting = lastingValues(drafts.filter(({ id }) => id !== draft.id))
    const found: FieldValues = {
      company_entity_type: settings.region === 'us' ? 'corporation' : 'company',
      dispute_venue: jurisdiction ? governingLawOf(jurisdiction).venue : undefined,
      ...lasting,
      ...buildCapTableAutofill({
        ...picked,
        company,
        profile: profileFrom(lasting, meta),
        safes: settings.safes,
        poolSize: poolSize(shareClasses, company.option_pool_authorized),
        today: localToday(),
      }),
    }
    const keys = usedKeys(draft)
    const { notice, ...filled } = applyCapTableAutofill(
      withoutStale(draft, found),
      found,
      { company, ...picked },
      keys,
    )
    return { draft: withTotal({ ...draft, ...filled }, keys), notice }
  }

  return {
    /** False until it can tell who holds what. */
    isReady: holderQuery.data !== undefined && classQuery.data !== undefined,
    fill,
    shareholders,
    shareClasses,
    grants,
    rounds,
  }
}
